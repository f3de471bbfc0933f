import { clsx } from "clsx";
import { X } from "lucide-react";
import type { ComponentProps } from "react";
import { Button, type ButtonProps } from "./button";

/** One of several filters that are switched on and off. */
export function ToggleChip({ pressed, className, ...props }: ButtonProps & { pressed: boolean }) {
  return (
    <Button
      pill
      size="sm"
      aria-pressed={pressed}
      className={clsx("h-6 font-normal shadow-none", className)}
      {...props}
    />
  );
}

interface RemovableChipProps extends ComponentProps<"span"> {
  /** What the cross does, such as "移除标签 小狗". */
  removeLabel: string;
  /** The hover text of the cross, where it has more to say than `removeLabel`. */
  removeTitle?: string;
  /** Without it there is no cross. */
  onRemove?: () => void;
}

export function RemovableChip({
  removeLabel,
  removeTitle,
  onRemove,
  className,
  children,
  ...props
}: RemovableChipProps) {
  return (
    <span
      className={clsx(
        "inline-flex h-6 max-w-full items-center rounded-full bg-selected px-2.5 text-xs",
        className,
      )}
      {...props}
    >
      <span className="truncate">{children}</span>
      {onRemove && (
        <button
          type="button"
          aria-label={removeLabel}
          title={removeTitle ?? removeLabel}
          className="-mr-2 ml-0.5 shrink-0 rounded-full p-1 text-gray-400 hover:bg-selected hover:text-gray-100 focus-visible:outline-offset-0"
          onClick={() => onRemove()}
        >
          <X className="size-3" />
        </button>
      )}
    </span>
  );
}
