import { clsx } from "clsx";
import type { ComponentProps, ReactNode } from "react";

interface SidebarButtonProps extends ComponentProps<"button"> {
  icon: ReactNode;
  text: string;
  /** The icon alone. It stands where it stood beside the text, so that collapsing moves nothing. */
  compact: boolean;
  active?: boolean;
}

export function SidebarButton({ icon, text, compact, active = false, ...props }: SidebarButtonProps) {
  return (
    <button
      type="button"
      aria-label={text}
      className={clsx(
        "flex h-8 low:h-7 w-full shrink-0 items-center gap-2.5 rounded-md pl-3 transition-colors focus-visible:-outline-offset-2",
        "disabled:pointer-events-none disabled:opacity-45",
        active ? "bg-selected font-medium text-gray-100" : "text-gray-400 hover:bg-hover hover:text-gray-100",
      )}
      {...props}
    >
      <span className={clsx("relative", active && "text-accent")}>{icon}</span>
      {!compact && <span className="truncate">{text}</span>}
    </button>
  );
}
