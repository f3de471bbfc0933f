import type { ReactNode } from "react";

/** What a "*.examples.tsx" file of this folder exports as `family`. The page finds the files by itself. */
export interface ExampleFamily {
  title: string;
  Examples: () => ReactNode;
}

/** One widget in its states. `name` is the name to import; the children stand in a row that wraps. */
export function Example({ name, note, children }: { name: string; note?: string; children: ReactNode }) {
  return (
    <div className="flex gap-6 border-t py-6">
      <div className="w-44 shrink-0 wrap-anywhere">
        <h3 className="font-mono text-xs font-medium">{name}</h3>
        {note && <p className="mt-1 text-xs text-gray-500">{note}</p>}
      </div>
      <div className="flex min-w-0 flex-1 flex-wrap content-start items-center gap-3">{children}</div>
    </div>
  );
}
