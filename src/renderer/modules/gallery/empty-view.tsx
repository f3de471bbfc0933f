import type { IconComponent } from "@renderer/components/icons";
import type { ReactNode } from "react";

interface EmptyViewProps {
  icon: IconComponent;
  title: string;
  hint?: ReactNode;
  /** Buttons. */
  children?: ReactNode;
}

/** Fills the content area where there are neither cards nor pictures. */
export function EmptyView({ icon: Icon, title, hint, children }: EmptyViewProps) {
  return (
    <div className="flex min-h-0 flex-1 flex-col items-center justify-center-safe overflow-y-auto p-6 text-center">
      <Icon className="size-9 shrink-0 text-gray-600" strokeWidth={1.3} />
      <p className="mt-3 max-w-lg font-medium wrap-anywhere">{title}</p>
      {hint && <div className="mt-1 max-w-lg text-xs text-gray-500 wrap-anywhere">{hint}</div>}
      {children && <div className="mt-4 flex gap-2">{children}</div>}
    </div>
  );
}
