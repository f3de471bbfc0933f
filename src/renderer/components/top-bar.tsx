import type { ReactNode } from "react";

/** Across the top of a page. A plain text as `left` is the page's title; beside other things use `PageTitle`. */
export function TopBar({ left, right }: { left?: ReactNode; right?: ReactNode }) {
  return (
    <header className="flex min-h-12 shrink-0 flex-wrap items-center gap-x-4 gap-y-2 border-b px-6 py-1.5">
      <div className="flex min-w-0 items-center gap-3">
        {typeof left === "string" ? <PageTitle>{left}</PageTitle> : left}
      </div>
      {right && <div className="ml-auto flex min-w-0 items-center gap-2">{right}</div>}
    </header>
  );
}

export function PageTitle({ children }: { children: ReactNode }) {
  return <h1 className="shrink-0 text-lg font-semibold">{children}</h1>;
}
