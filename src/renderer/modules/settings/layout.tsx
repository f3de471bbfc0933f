// The frame that every view of the settings is laid out in.

import { PinnedBar } from "@renderer/components/pinned-bar";
import { PageTitle } from "@renderer/components/top-bar";
import { clsx } from "clsx";
import type { ComponentProps, ReactNode } from "react";

const COLUMN = "mx-auto w-full max-w-3xl";

interface TabFrameProps {
  title: string;
  intro?: ReactNode;
  /** Stays in sight at the foot: the status, and the button for what is not stored at once. */
  bar?: ReactNode;
  children: ReactNode;
}

export function TabFrame({ title, intro, bar, children }: TabFrameProps) {
  return (
    <div className="flex min-h-0 min-w-0 flex-1 flex-col">
      <div className="min-h-0 flex-1 overflow-y-auto px-6 py-5 [scrollbar-gutter:stable_both-edges]">
        <div className={clsx(COLUMN, "flex flex-col gap-5")}>
          <header>
            <PageTitle>{title}</PageTitle>
            {intro && <p className="mt-1 text-gray-400 [&_b]:font-medium [&_b]:text-gray-200">{intro}</p>}
          </header>
          {children}
        </div>
      </div>
      {bar && (
        <PinnedBar className="px-8.5">
          <div className={clsx(COLUMN, "flex items-center justify-between gap-4")}>{bar}</div>
        </PinnedBar>
      )}
    </div>
  );
}

interface SectionProps {
  title: string;
  /** Stands after the title. */
  aside?: ReactNode;
  /** A frame, for fields that wait for a button and for blocks that must not be taken for each other. */
  framed?: boolean;
  children: ReactNode;
}

export function Section({ title, aside, framed = false, children }: SectionProps) {
  return (
    <section aria-label={title} className={clsx("flex flex-col gap-3", framed && "card p-4")}>
      <div className="flex items-center gap-2">
        <h2 className="font-semibold">{title}</h2>
        {aside}
      </div>
      {children}
    </section>
  );
}

export function Hint({ warning = false, className, ...props }: ComponentProps<"p"> & { warning?: boolean }) {
  return (
    <p
      className={clsx("text-xs wrap-anywhere", warning ? "text-warning" : "text-gray-500", className)}
      {...props}
    />
  );
}
