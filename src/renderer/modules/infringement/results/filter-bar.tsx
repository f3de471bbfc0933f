import { Button, TextField, ToggleChip } from "@renderer/components/ui";
import { toggled } from "@renderer/lib/sets";
import {
  CATEGORY_LABELS,
  CONCLUSION_META,
  COVERAGE_META,
  FINDING_SOURCE_LABELS,
  REVIEW_LABELS,
} from "@shared/infringement-groups";
import { clsx } from "clsx";
import { useState } from "react";
import { entriesOf } from "../format";
import {
  CONCLUSION_ORDER,
  COVERAGE_ORDER,
  countActiveDimensions,
  type FilterValues,
  NO_FILTERS,
} from "./rules";
import type { ResultList } from "./use-result-list";

const DIMENSIONS: { [Key in keyof FilterValues]: { name: string; options: [FilterValues[Key], string][] } } =
  {
    conclusion: {
      name: "结论",
      options: CONCLUSION_ORDER.map((value) => [value, CONCLUSION_META[value].label]),
    },
    review: { name: "复核", options: entriesOf(REVIEW_LABELS) },
    coverage: { name: "覆盖度", options: COVERAGE_ORDER.map((value) => [value, COVERAGE_META[value].label]) },
    source: { name: "命中来源", options: entriesOf(FINDING_SOURCE_LABELS) },
    category: { name: "风险类别", options: entriesOf(CATEGORY_LABELS) },
  };

export function FilterBar({ list }: { list: ResultList }) {
  const [isPanelOpen, setPanelOpen] = useState(false);
  const activeCount = countActiveDimensions(list.filters);

  return (
    <>
      <div className="flex items-center gap-3">
        <TextField
          type="search"
          size="sm"
          aria-label="搜索"
          placeholder="搜索文件名 / 风险条目 / 风险原因…"
          className="max-w-64"
          value={list.filters.search}
          onChange={({ target }) => list.changeFilters({ search: target.value })}
        />
        <ChipRow dimension="conclusion" list={list} />
        <ChipRow dimension="review" list={list} />
        <Button
          size="sm"
          aria-expanded={isPanelOpen}
          className={clsx("ml-auto", activeCount > 0 && "bg-accent-soft text-accent")}
          onClick={() => setPanelOpen(!isPanelOpen)}
        >
          {activeCount > 0 ? `更多筛选（${activeCount} 项生效）` : "更多筛选"}
        </Button>
      </div>
      {isPanelOpen && (
        <div className="card flex flex-col gap-2 bg-sunken p-3 text-xs [&_fieldset>span]:w-14">
          <div className="flex justify-between text-gray-400">
            {`当前显示 ${list.filtered.length} / ${list.sorted.length} 张（同时符合下面各行；结论和复核在上方筛选）`}
            <Button variant="link" onClick={() => list.changeFilters(NO_FILTERS)}>
              重置全部
            </Button>
          </div>
          <ChipRow dimension="coverage" list={list} />
          <ChipRow dimension="source" list={list} />
          <ChipRow dimension="category" list={list} />
        </div>
      )}
    </>
  );
}

function ChipRow({ dimension, list }: { dimension: keyof FilterValues; list: ResultList }) {
  const { name, options } = DIMENSIONS[dimension];
  const chosen: string[] = list.filters[dimension];
  return (
    <fieldset aria-label={name} className="flex shrink-0 items-center gap-1">
      <span className="mr-0.5 text-xs text-gray-500">{name}</span>
      {options.map(([value, label]) => (
        <ToggleChip
          key={value}
          pressed={chosen.includes(value)}
          className="px-2"
          onClick={() => list.changeFilters({ [dimension]: [...toggled(chosen, value)] })}
        >
          {label}
        </ToggleChip>
      ))}
    </fieldset>
  );
}
