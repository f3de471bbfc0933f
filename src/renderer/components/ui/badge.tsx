import { clsx } from "clsx";
import type { ComponentProps } from "react";

const TONES = {
  neutral: "bg-gray-500/15 text-gray-400",
  accent: "bg-accent-soft text-accent",
  success: "bg-success/12 text-success",
  danger: "bg-danger/12 text-danger",
  warning: "bg-warning/12 text-warning",
  info: "bg-info/12 text-info",
  ai: "bg-ai/12 text-ai",
  reuse: "bg-reuse/12 text-reuse",
};

export type Tone = keyof typeof TONES;

export function Badge({ tone = "neutral", className, ...props }: ComponentProps<"span"> & { tone?: Tone }) {
  return (
    <span
      className={clsx(
        "inline-flex h-5 shrink-0 items-center gap-1 rounded px-1.5 text-2xs font-medium whitespace-nowrap",
        TONES[tone],
        className,
      )}
      {...props}
    />
  );
}

/** The number on the corner of an icon: nothing at zero, "9+" above nine. */
export function CountBadge({ count, className }: { count: number; className?: string }) {
  if (count === 0) return null;
  return (
    <span
      className={clsx(
        "flex h-3.5 min-w-3.5 items-center justify-center rounded-full bg-accent px-0.75 text-[10px] leading-none font-semibold text-gray-950",
        className,
      )}
    >
      {count > 9 ? "9+" : count}
    </span>
  );
}
