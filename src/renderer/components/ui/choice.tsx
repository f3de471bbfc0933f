import { clsx } from "clsx";
import type { ComponentProps } from "react";

/** The children are the label. */
type ChoiceProps = Omit<ComponentProps<"input">, "type">;

export function Checkbox(props: ChoiceProps) {
  return <Choice type="checkbox" {...props} />;
}

/** Radios with the same `name` form a group that the arrow keys move through. */
export function Radio(props: ChoiceProps) {
  return <Choice type="radio" {...props} />;
}

function Choice({ className, children, ...props }: ComponentProps<"input">) {
  return (
    <label
      className={clsx("flex items-start gap-2 has-enabled:cursor-pointer has-disabled:opacity-50", className)}
    >
      <span className="flex h-lh shrink-0 items-center">
        <input className="size-3.5 cursor-[inherit]" {...props} />
      </span>
      <span className="min-w-0">{children}</span>
    </label>
  );
}
