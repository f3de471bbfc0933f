import { ChevronRight } from "lucide-react";
import type { ReactNode } from "react";

/** What most people never need; closed at first. */
export function Folded({ summary, children }: { summary: string; children: ReactNode }) {
  return (
    <details className="group rounded-lg border">
      <summary className="flex h-9 cursor-pointer items-center gap-1.5 rounded-lg px-3 text-xs text-gray-400 select-none hover:text-gray-100">
        <ChevronRight className="size-3.5 transition-transform group-open:rotate-90" />
        {summary}
      </summary>
      <div className="flex flex-col gap-3 border-t p-4">{children}</div>
    </details>
  );
}
