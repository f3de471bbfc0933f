/*
 * Draws the sidebar that narrows the list of groups by type, by status and by whether they were
 * processed automatically. Each choice writes one field of the filter in the review store and
 * leaves it to the store to combine them. The numbers beside the choices and in the card below are
 * worked out from the store on each render, so they follow every decision.
 */
import { Checkbox } from "@renderer/components/ui";
import type { ReviewFilter } from "@shared/types";
import { clsx } from "clsx";
import { filenamesDecided } from "../store/decisions";
import { useReviewStore } from "../store/review-store";

/**
 * Pairs of stored value and label, drawn in this order. The values are typed by ReviewFilter, so
 * one that the filter does not know fails to compile.
 */
const TYPE_OPTIONS: [ReviewFilter["type"], string][] = [
  ["ALL", "全部"],
  ["EXACT", "完全重复"],
  ["NEAR_DUPLICATE", "高度相似"],
  ["VISUAL_SIMILAR", "视觉相似"],
  ["GALLERY_CONFLICT", "图库冲突"],
];

const STATUS_OPTIONS: [ReviewFilter["status"], string][] = [
  ["ALL", "全部"],
  ["PENDING", "待审核"],
  ["ACCEPTED", "已接受"],
];

/** Its figures count all groups, whatever the filter. */
export function FilterSidebar() {
  // Taken without a selector, so any change in the store draws the sidebar again. Both the stats
  // and the counts of kept and excluded files depend on that to stay current.
  const { result, groups, decisions, filter, setFilter, getStats } = useReviewStore();
  const { total, pending, accepted } = getStats();

  // The checkbox is left out only for a gallery result, and shows when there is no result at all.
  // In the card, the upper figures count groups and the lower two count filenames, so they need
  // not add up: one group of 4 pictures adds 1 above and up to 4 below.
  return (
    <aside
      aria-label="筛选"
      className="flex w-40 shrink-0 flex-col gap-2 overflow-y-auto border-r p-3 text-xs"
    >
      <h2 className="px-2 font-semibold low:sr-only">筛选</h2>
      <Choices
        title="类型"
        options={TYPE_OPTIONS}
        value={filter.type}
        countOf={(type) => groups.filter((group) => type === "ALL" || group.type === type).length}
        onChange={(type) => setFilter({ type })}
      />
      <Choices
        title="状态"
        options={STATUS_OPTIONS}
        value={filter.status}
        countOf={(status) => ({ ALL: total, PENDING: pending, ACCEPTED: accepted })[status]}
        onChange={(status) => setFilter({ status })}
      />
      {result?.mode !== "gallery" && (
        <Checkbox
          className="px-2"
          checked={filter.hideAutoProcessed}
          onChange={({ target }) => setFilter({ hideAutoProcessed: target.checked })}
        >
          隐藏自动处理
        </Checkbox>
      )}
      <div className="card mt-auto px-2 py-1.5 leading-4.5">
        <h3 className="text-2xs text-gray-500">组</h3>
        <Figure label="总数" value={total} />
        <Figure label="待审核" value={pending} className="text-warning" />
        <Figure label="已接受" value={accepted} className="text-success" />
        <h3 className="mt-1 border-t pt-1 text-2xs text-gray-500">重复组内</h3>
        <Figure
          label="保留"
          value={filenamesDecided(groups, decisions, "KEEP").length}
          className="text-success"
        />
        <Figure
          label="排除"
          value={filenamesDecided(groups, decisions, "EXCLUDE").length}
          className="text-danger"
        />
      </div>
    </aside>
  );
}

interface ChoicesProps<Value> {
  title: string;
  options: [Value, string][];
  value: Value;
  /**
   * How many groups stand behind an option. With 10 groups of which 3 are EXACT, that option shows
   * 3 and ALL shows 10, whichever is selected.
   */
  countOf: (value: Value) => number;
  onChange: (value: Value) => void;
}

/**
 * Generic over the option values, so that one component serves both type and status while onChange
 * still hands back the exact union. One option is always pressed as long as the value is among the
 * options, and clicking it again does not clear it.
 */
function Choices<Value extends string>({ title, options, value, countOf, onChange }: ChoicesProps<Value>) {
  return (
    <fieldset className="flex flex-col">
      <legend className="px-2 text-2xs text-gray-500">{title}</legend>
      {options.map(([option, label]) => (
        <button
          key={option}
          type="button"
          aria-pressed={option === value}
          className="flex h-7 items-center justify-between rounded-md px-2 -outline-offset-2 hover:bg-hover aria-pressed:bg-accent-soft aria-pressed:text-accent low:h-6"
          onClick={() => onChange(option)}
        >
          {label}
          <span className="tabular-nums">{countOf(option)}</span>
        </button>
      ))}
    </fieldset>
  );
}

function Figure({ label, value, className }: { label: string; value: number; className?: string }) {
  return (
    <p className="flex justify-between">
      {label}
      <span className={clsx("font-medium tabular-nums", className)}>{value}</span>
    </p>
  );
}
