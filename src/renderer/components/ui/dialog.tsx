import { clsx } from "clsx";
import { Dialog as Primitive } from "radix-ui";
import { type ReactNode, useRef } from "react";

interface DialogProps {
  open: boolean;
  title: ReactNode;
  /** Stands at the right of the title. */
  headerActions?: ReactNode;
  /** Called for a click on the dimmed window, and for Escape unless `closeOnEscape` is false. */
  onClose: () => void;
  closeOnEscape?: boolean;
  widthPx?: number;
  zIndex?: number;
  className?: string;
  /** Laid out as a column under the title, without padding; the title is indented by `px-5`. */
  children: ReactNode;
}

/** A box over the dimmed window. It holds the focus while it is open and gives it back afterwards. */
export function Dialog({
  open,
  title,
  headerActions,
  onClose,
  closeOnEscape = true,
  widthPx = 420,
  zIndex = 50,
  className,
  children,
}: DialogProps) {
  const box = useRef<HTMLDivElement>(null);
  const opener = useRef<Element | null>(null);

  return (
    <Primitive.Root open={open} onOpenChange={onClose}>
      <Primitive.Portal>
        <Primitive.Overlay
          data-backdrop
          className="fixed inset-0 animate-fade-in bg-black/50"
          style={{ zIndex }}
          onClick={onClose}
        />
        <Primitive.Content
          ref={box}
          aria-describedby={undefined}
          className={clsx(
            "floating fixed inset-0 m-auto flex h-fit max-h-[70vh] max-w-[calc(100vw-3rem)] animate-rise-in flex-col rounded-xl",
            className,
          )}
          style={{ zIndex, width: widthPx }}
          // The box takes the focus, not its first button: a held Enter must not answer the question.
          onOpenAutoFocus={(event) => {
            event.preventDefault();
            opener.current = document.activeElement;
            box.current?.focus();
          }}
          onCloseAutoFocus={(event) => {
            event.preventDefault();
            returnFocus(opener.current);
          }}
          // Only the backdrop closes. A click on a toast is outside too, and must leave the dialog open.
          onInteractOutside={(event) => event.preventDefault()}
          onEscapeKeyDown={(event) => {
            // A field marks itself so when Escape ends its own editing.
            const isTaken = document.activeElement?.hasAttribute("data-takes-escape");
            if (!closeOnEscape || event.isComposing || isTaken) event.preventDefault();
          }}
        >
          <header className="flex shrink-0 items-center gap-1 px-5 pt-4 pb-2">
            <Primitive.Title className="min-w-0 flex-1 py-0.5 text-base font-semibold wrap-anywhere">
              {title}
            </Primitive.Title>
            {headerActions}
          </header>
          {children}
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  );
}

/** The answer may have removed the button that asked; a dialog below then takes the keyboard itself. */
function returnFocus(opener: Element | null): void {
  const target = opener?.isConnected ? opener : [...document.querySelectorAll("[role=dialog]")].at(-1);
  if (target instanceof HTMLElement) target.focus();
}
