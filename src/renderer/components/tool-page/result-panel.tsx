import { type ReactNode, useEffect, useRef } from "react";

interface ResultPanelProps {
  title: string;
  /** The line with the counts. */
  summary: ReactNode;
  actions?: ReactNode;
  failures: readonly { file: string; error: string }[];
  children?: ReactNode;
}

/** What the last run made. It comes into view when it appears, wherever the list was scrolled to. */
export function ResultPanel({ title, summary, actions, failures, children }: ResultPanelProps) {
  const panel = useRef<HTMLElement>(null);
  useEffect(() => void panel.current?.scrollIntoView({ block: "start" }), []);

  return (
    <section ref={panel} aria-label={title} className="card flex scroll-mt-4 flex-col gap-3 bg-sunken p-4">
      <header className="flex items-start gap-3">
        <div className="min-w-0 flex-1">
          <h2 className="font-semibold">{title}</h2>
          <p className="text-xs text-gray-400 wrap-anywhere">{summary}</p>
        </div>
        {actions}
      </header>
      {failures.length > 0 && (
        <ul aria-label="失败的图片" className="max-h-32 overflow-y-auto text-xs text-danger wrap-anywhere">
          {failures.map(({ file, error }, index) => (
            <li key={index}>{`${file}：${error}`}</li>
          ))}
        </ul>
      )}
      {children}
    </section>
  );
}
