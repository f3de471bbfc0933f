import { clsx } from "clsx";
import type { ComponentProps, ReactNode } from "react";

interface SliderProps extends Omit<ComponentProps<"input">, "type" | "value" | "onChange"> {
  label: ReactNode;
  value: number;
  /** The value as it is shown after the slider. */
  valueText?: string;
  onChange: (value: number) => void;
}

/** `className` and `title` belong to the whole row. */
export function Slider({ label, valueText, onChange, className, title, ...props }: SliderProps) {
  return (
    <label title={title} className={clsx("flex items-center gap-3 has-disabled:opacity-50", className)}>
      <span className="shrink-0 tabular-nums">{label}</span>
      <input
        type="range"
        className="w-44 min-w-16 grow enabled:cursor-pointer"
        aria-valuetext={valueText}
        onChange={(event) => onChange(Number(event.target.value))}
        {...props}
      />
      {valueText && <span className="min-w-9 shrink-0 tabular-nums">{valueText}</span>}
    </label>
  );
}
