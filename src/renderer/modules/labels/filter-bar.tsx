/*
 * Draws the filter, the name search and the sort order for the label list, and shows how many
 * labels are displayed out of how many. It keeps no state: the values come from `query`, and each
 * control reports only the field it changes, so the caller has to merge that into the rest.
 */
import { SegmentedControl, Select, TextField } from "@renderer/components/ui";
import type { LabelQuery, SortKey } from "./rules";

const FILTERS = [
  { value: "all", label: "全部" },
  { value: "ai", label: "交给 AI" },
  { value: "manual", label: "纯手动" },
] as const;

/**
 * Typed by `SortKey`, so a new key without a name fails to compile. The options are built from
 * these keys in this order, which is what the cast in the select's `onChange` relies on.
 */
const SORT_NAMES: Record<SortKey, string> = {
  "count-desc": "图片数多→少",
  "created-desc": "创建时间新→旧",
  "name-asc": "名称 A→Z",
};

interface FilterBarProps {
  query: LabelQuery;
  onChange: (change: Partial<LabelQuery>) => void;
  shownCount: number;
  labelCount: number;
}

export function FilterBar({ query, onChange, shownCount, labelCount }: FilterBarProps) {
  return (
    <div className="flex items-center gap-2">
      <SegmentedControl
        label="筛选"
        options={FILTERS}
        value={query.filter}
        onChange={(filter) => onChange({ filter })}
      />
      <TextField
        type="search"
        className="max-w-52 min-w-0 flex-1"
        aria-label="按名称搜索"
        placeholder="按名称搜索…"
        value={query.search}
        onChange={(event) => onChange({ search: event.target.value })}
      />
      <Select
        title="排序方式"
        value={query.sort}
        onChange={(event) => onChange({ sort: event.target.value as SortKey })}
      >
        {Object.entries(SORT_NAMES).map(([key, name]) => (
          <option key={key} value={key}>
            {name}
          </option>
        ))}
      </Select>
      <span className="shrink-0 pl-1 text-xs text-gray-500 tabular-nums">
        {shownCount} / {labelCount} 个标签
      </span>
    </div>
  );
}
