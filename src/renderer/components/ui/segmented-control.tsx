import { giveKeysBack } from "@renderer/lib/keyboard/give-keys-back";
import { RadioGroup } from "radix-ui";
import type { ReactNode } from "react";

interface SegmentedControlProps<Value extends string> {
  /** What is being chosen, for assistive technology. */
  label: string;
  options: readonly { value: Value; label: ReactNode; title?: string; disabled?: boolean }[];
  value: Value;
  disabled?: boolean;
  onChange: (value: Value) => void;
}

export function SegmentedControl<Value extends string>({
  label,
  options,
  value,
  disabled,
  onChange,
}: SegmentedControlProps<Value>) {
  return (
    <RadioGroup.Root
      aria-label={label}
      orientation="horizontal"
      value={value}
      disabled={disabled}
      onValueChange={(chosen) => onChange(chosen as Value)}
      className="inline-flex h-8 shrink-0 gap-0.5 rounded-md border border-gray-700/80 bg-raised p-0.5"
    >
      {options.map((option) => (
        <RadioGroup.Item
          key={option.value}
          value={option.value}
          title={option.title}
          disabled={option.disabled}
          onClick={giveKeysBack}
          className="rounded px-2.5 text-xs font-medium whitespace-nowrap text-gray-400 transition-colors hover:text-gray-100 disabled:opacity-45 focus-visible:outline-offset-0 aria-checked:bg-accent-soft aria-checked:text-accent"
        >
          {option.label}
        </RadioGroup.Item>
      ))}
    </RadioGroup.Root>
  );
}
