import { NumberField } from "@renderer/components/ui";
import { clsx } from "clsx";
import type { ComponentProps } from "react";

/** For fields without room for the arrows, which would cover the digits. */
export const NARROW_NUMBER = "px-1! text-center tabular-nums [&::-webkit-inner-spin-button]:hidden";

/** Whole pixels. An empty field stands for 0. */
export function PixelField({
  className = "w-14",
  ...props
}: Omit<ComponentProps<typeof NumberField>, "min">) {
  return (
    <NumberField size="sm" min={0} emptyValue={0} className={clsx(NARROW_NUMBER, className)} {...props} />
  );
}
