import { runShortcut, type Shortcuts } from "@renderer/lib/keyboard/use-shortcuts";
import { usePageVisible } from "@renderer/lib/navigation/page-visibility";
import { Dialog as Primitive } from "radix-ui";
import { Activity, type ComponentProps, useRef } from "react";
import { createPortal } from "react-dom";
import { OwnLayer } from "./own-layer";

export interface ModalProps extends Omit<ComponentProps<"div">, "ref" | "title"> {
  open: boolean;
  /** Called for a click on the dimmed window, and for Escape unless `closeOnEscape` is false. */
  onClose: () => void;
  closeOnEscape?: boolean;
  /** As for an `OwnLayer`. */
  shortcuts?: Shortcuts;
  zIndex?: number;
}

/** Without tick boxes: in a dialog they are the rows of a list, or a consent. */
const FIELDS = ":is(input, select, textarea):enabled:not([type=checkbox], [type=radio], [type=file])";

/**
 * What dialogs, drawers and full-window layers have in common. It holds the focus while it is open and gives
 * it back afterwards. It leaves with its page and returns with it, with whatever was typed into it.
 */
export function Modal({
  open,
  onClose,
  closeOnEscape = true,
  shortcuts,
  zIndex = 50,
  dimmed = true,
  startsInField = false,
  style,
  children,
  ...props
}: ModalProps & { dimmed?: boolean; startsInField?: boolean }) {
  const box = useRef<HTMLDivElement>(null);
  const opener = useRef<Element | null>(null);
  const isPageVisible = usePageVisible();
  if (!open) return null;

  return createPortal(
    <Activity mode={isPageVisible ? "visible" : "hidden"}>
      <Primitive.Root open onOpenChange={onClose}>
        {dimmed && (
          <Primitive.Overlay
            data-backdrop
            className="fixed inset-0 animate-fade-in bg-black/50"
            style={{ zIndex }}
            onClick={onClose}
          />
        )}
        <Primitive.Content
          ref={box}
          aria-describedby={undefined}
          style={{ zIndex, ...style }}
          // A field or the box takes the focus, never a button: a held Enter must not answer the question.
          onOpenAutoFocus={(event) => {
            event.preventDefault();
            opener.current = document.activeElement;
            const field = startsInField ? box.current?.querySelector<HTMLElement>(FIELDS) : null;
            (field ?? box.current)?.focus();
          }}
          onCloseAutoFocus={(event) => {
            event.preventDefault();
            returnFocus(opener.current);
          }}
          // Only the backdrop closes. A click on a toast is outside too, and must leave the box open.
          onInteractOutside={(event) => event.preventDefault()}
          onEscapeKeyDown={(event) => {
            // A field marks itself so when Escape ends its own editing.
            const isTaken = document.activeElement?.hasAttribute("data-takes-escape");
            if (!isTaken) runShortcut(event);
            if (!closeOnEscape || event.isComposing || isTaken) event.preventDefault();
          }}
          {...props}
        >
          <OwnLayer shortcuts={shortcuts}>{children}</OwnLayer>
        </Primitive.Content>
      </Primitive.Root>
    </Activity>,
    document.body,
  );
}

export const ModalTitle = Primitive.Title;

/** The answer may have removed or disabled the button that asked; a dialog below then takes the keyboard itself. */
function returnFocus(opener: Element | null): void {
  const isUsable = opener?.isConnected && !opener.matches(":disabled");
  const target = isUsable ? opener : [...document.querySelectorAll("[role=dialog]")].at(-1);
  if (target instanceof HTMLElement) target.focus();
}
