import { Button, type ButtonProps } from "@renderer/components/ui";
import { clsx } from "clsx";

/** Without a box and narrow: the toolbar has some twenty of them. */
export function ToolButton({ className, ...props }: ButtonProps) {
  return (
    <Button
      data-repeats
      size="sm"
      variant="ghost"
      className={clsx("px-1.5 not-aria-pressed:text-gray-200", className)}
      {...props}
    />
  );
}
