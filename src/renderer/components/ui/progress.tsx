import { clsx } from "clsx";
import { LoaderCircle } from "lucide-react";

export function Spinner({ className = "size-4" }: { className?: string }) {
  return <LoaderCircle className={clsx("shrink-0 animate-spin", className)} />;
}

/** Fills the area whose content is still on its way. */
export function Loading({ className }: { className?: string }) {
  return (
    <div
      role="status"
      className={clsx(
        "flex h-full animate-late-in items-center justify-center gap-2 text-gray-500",
        className,
      )}
    >
      <Spinner />
      加载中…
    </div>
  );
}

interface ProgressBarProps {
  /** From 0 to 100, or null for work that cannot be measured: the bar is then full and pulses. */
  percent: number | null;
  /** What is progressing, for assistive technology. */
  label: string;
  className?: string;
}

export function ProgressBar({ percent, label, className }: ProgressBarProps) {
  const filled = Math.max(0, Math.min(100, percent ?? 100));
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuenow={percent === null ? undefined : Math.round(filled)}
      className={clsx("h-1 overflow-hidden rounded-full bg-gray-500/20", className)}
    >
      <div
        className={clsx(
          "h-full rounded-full bg-accent transition-[width] ease-linear",
          percent === null && "animate-pulse",
        )}
        style={{ width: `${filled}%` }}
      />
    </div>
  );
}
