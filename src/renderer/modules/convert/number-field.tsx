import { TextField } from "@renderer/components/ui";
import { useTypedText } from "@renderer/lib/hooks/use-typed-text";
import { clsx } from "clsx";
import type { ComponentProps } from "react";

/** Narrow, so without the arrows that would cover its digits. */
export function NumberField({ className, ...props }: ComponentProps<typeof TextField>) {
  return (
    <TextField
      type="number"
      size="sm"
      className={clsx("px-1! text-center tabular-nums [&::-webkit-inner-spin-button]:hidden", className)}
      {...props}
    />
  );
}

interface PixelFieldProps extends Omit<ComponentProps<typeof TextField>, "value" | "onChange"> {
  value: number;
  onChange: (pixels: number) => void;
}

/** Whole pixels. An empty field stands for 0. */
export function PixelField({ value, onChange, ...props }: PixelFieldProps) {
  const text = useTypedText(String(value || ""), (typed) =>
    onChange(Math.max(0, Math.round(Number(typed)) || 0)),
  );
  return (
    <NumberField
      min={0}
      className="w-14"
      {...text}
      onChange={({ target }) => text.onChange(target.value)}
      {...props}
    />
  );
}
