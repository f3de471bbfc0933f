import type { ReactNode } from "react";
import { Button } from "./button";
import { Loading } from "./progress";

interface ListPlaceholderProps {
  state?: "loading" | "failed" | "loaded";
  retryText?: string;
  onRetry?: () => void;
  /** Says that there is nothing; the children say what to do about it. */
  title: string;
  children?: ReactNode;
}

/** Stands in for a list without rows. Only a load that has succeeded may say that there are none. */
export function ListPlaceholder({
  state = "loaded",
  retryText = "重新加载",
  onRetry,
  title,
  children,
}: ListPlaceholderProps) {
  if (state === "loading") return <Loading className="py-16" />;

  return (
    <div className="flex flex-col items-center gap-2 rounded-lg border border-dashed border-gray-700 px-6 py-16 text-center">
      {state === "failed" ? (
        <Button onClick={onRetry}>{retryText}</Button>
      ) : (
        <>
          <h2 className="text-base font-semibold">{title}</h2>
          {children && <div className="max-w-lg text-xs text-gray-400">{children}</div>}
        </>
      )}
    </div>
  );
}
