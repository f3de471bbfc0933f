import { useDelayedOpen } from "@renderer/lib/hooks/use-delayed-open";
import { clsx } from "clsx";
import { Tooltip as Primitive } from "radix-ui";
import type { ReactNode } from "react";

interface TooltipProps {
  text?: string;
  /** Takes precedence over `text`. */
  content?: ReactNode;
  placement?: "top" | "bottom" | "left" | "right";
  /** In milliseconds. */
  delay?: number;
  /** For the box around the trigger. */
  className?: string;
  children: ReactNode;
}

/** The bubble is drawn outside the trigger's container, so that no scrolling area cuts it off. */
export function Tooltip({
  text,
  content,
  placement = "top",
  delay = 300,
  className,
  children,
}: TooltipProps) {
  const { open, openAfter, close } = useDelayedOpen();
  const bubble = content || text;
  if (!bubble) return children;

  return (
    <Primitive.Provider disableHoverableContent>
      <Primitive.Root open={open} onOpenChange={(wanted) => wanted || close()}>
        <Primitive.Trigger
          asChild
          onPointerEnter={() => openAfter(delay)}
          // Keeps the library's own delay from starting: its end closes every open tooltip, this one too.
          onPointerMove={(event) => event.preventDefault()}
          onPointerLeave={close}
          onPointerDown={close}
          onFocus={(event) => event.target.matches(":focus-visible") && openAfter(delay)}
          onBlur={close}
        >
          <span className={clsx("inline-flex", className)}>{children}</span>
        </Primitive.Trigger>
        <Primitive.Portal>
          <Primitive.Content
            side={placement}
            collisionPadding={8}
            hideWhenDetached
            className="pointer-events-none z-200 max-w-64 animate-fade-in rounded-md border border-gray-700 bg-gray-900 px-2 py-1 text-2xs whitespace-pre-line text-gray-200 shadow-floating wrap-anywhere data-[state=closed]:animate-fade-out"
          >
            {bubble}
            <Primitive.Arrow asChild>
              <span className="block size-1.5 -translate-y-1/2 rotate-45 border-r border-b border-gray-700 bg-gray-900" />
            </Primitive.Arrow>
          </Primitive.Content>
        </Primitive.Portal>
      </Primitive.Root>
    </Primitive.Provider>
  );
}
