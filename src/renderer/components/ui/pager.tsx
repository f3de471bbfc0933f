import { Button } from "./button";

interface PagerProps {
  /** Counted from 1. */
  page: number;
  pageCount: number;
  /** Stands between the buttons in place of "第 1 / 3 页". */
  text?: string;
  disabled?: boolean;
  onChange: (page: number) => void;
}

export function Pager({ page, pageCount, text, disabled = false, onChange }: PagerProps) {
  return (
    <nav aria-label="翻页" className="flex shrink-0 items-center gap-3 text-xs text-gray-400">
      <Button data-repeats size="sm" disabled={disabled || page <= 1} onClick={() => onChange(page - 1)}>
        上一页
      </Button>
      <span className="tabular-nums">{text ?? `第 ${page} / ${pageCount} 页`}</span>
      <Button
        data-repeats
        size="sm"
        disabled={disabled || page >= pageCount}
        onClick={() => onChange(page + 1)}
      >
        下一页
      </Button>
    </nav>
  );
}
