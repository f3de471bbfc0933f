import { giveKeysBack } from "@renderer/lib/keyboard/give-keys-back";
import { clsx } from "clsx";
import type { ComponentProps } from "react";

/** The children are the label. */
type ChoiceProps = Omit<ComponentProps<"input">, "type">;

/** `mixed` is for a box that stands for several, of which only some are ticked. */
export function Checkbox({ mixed = false, ...props }: ChoiceProps & { mixed?: boolean }) {
  const showMixed = (input: HTMLInputElement | null) => {
    if (input) input.indeterminate = mixed;
  };
  return <Choice type="checkbox" ref={showMixed} {...props} />;
}

/** Radios with the same `name` form a group that the arrow keys move through. */
export function Radio(props: ChoiceProps) {
  return <Choice type="radio" onClick={giveKeysBack} {...props} />;
}

function Choice({ className, children, ...props }: ComponentProps<"input">) {
  return (
    <label
      className={clsx("flex items-start gap-2 has-enabled:cursor-pointer has-disabled:opacity-50", className)}
    >
      <span className="flex h-lh shrink-0 items-center">
        <input className="size-3.5 cursor-[inherit]" {...props} />
      </span>
      {children && <span className="min-w-0">{children}</span>}
    </label>
  );
}
