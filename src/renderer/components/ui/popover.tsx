import type { Shortcuts } from "@renderer/lib/keyboard/use-shortcuts";
import { usePageVisible } from "@renderer/lib/navigation/page-visibility";
import { clsx } from "clsx";
import { Popover as Primitive } from "radix-ui";
import { type ReactElement, useState } from "react";
import { OwnLayer } from "./own-layer";

interface PopoverProps extends Primitive.PopoverContentProps {
  /** The button that opens and closes the panel. */
  trigger: ReactElement;
  /** With `onOpenChange`, for a caller that opens the panel in further ways. */
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  /** As for an `OwnLayer`. */
  shortcuts?: Shortcuts;
}

/** A panel beside a button, closed by Escape or a click elsewhere. It has the keyboard, and no padding of its own. */
export function Popover({
  trigger,
  open,
  onOpenChange,
  shortcuts,
  className,
  children,
  ...props
}: PopoverProps) {
  const [isOpenByItself, setOpenByItself] = useState(false);
  const isPageVisible = usePageVisible();
  const changeOpen = (next: boolean) => {
    setOpenByItself(next);
    onOpenChange?.(next);
  };

  return (
    <Primitive.Root open={(open ?? isOpenByItself) && isPageVisible} onOpenChange={changeOpen}>
      <Primitive.Trigger asChild>{trigger}</Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          sideOffset={6}
          collisionPadding={8}
          hideWhenDetached
          className={clsx("floating z-150 animate-fade-in", className)}
          {...props}
        >
          <OwnLayer shortcuts={shortcuts}>{children}</OwnLayer>
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  );
}
