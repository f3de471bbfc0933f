/*
 * Renders the search field and three selects over the filter state held by Entries. It keeps no
 * state of its own: each change goes to Entries and comes back as a new value.
 */
import { Button, Select, TextField } from "@renderer/components/ui";
import { CATEGORY_LABELS } from "@shared/infringement-groups";
import { KIND_LABELS, Options, SOURCE_LABELS } from "./labels";
import type { Entries } from "./use-entries";

/**
 * Each field is both the key read from the filter and the key written to it.
 */
const CHOICES = [
  { field: "kind", name: "类型", all: "全部类型", labels: KIND_LABELS },
  { field: "source", name: "来源", all: "全部来源", labels: SOURCE_LABELS },
  { field: "category", name: "类别", all: "全部类别", labels: CATEGORY_LABELS },
] as const;

export function EntryFilters({ entries }: { entries: Entries }) {
  // The empty value stands for "all": an unset field is shown as "", and choosing "" writes
  // undefined. Typed text alone is enough to bring up the clear button.
  return (
    <div className="flex items-center gap-2">
      <TextField
        type="search"
        aria-label="搜索风险条目"
        placeholder="搜索标题 / 关键词 / 违规单号 / 货号"
        className="max-w-72"
        value={entries.searchText}
        onChange={({ target }) => entries.setSearchText(target.value)}
      />
      {CHOICES.map(({ field, name, all, labels }) => (
        <Select
          key={field}
          aria-label={`按${name}筛选`}
          className="shrink-0"
          value={entries.filter[field] ?? ""}
          onChange={({ target }) => entries.changeFilter({ [field]: target.value || undefined })}
        >
          <Options labels={{ "": all, ...labels }} />
        </Select>
      ))}
      {(entries.searchText || entries.isFiltered) && (
        <Button variant="link" onClick={entries.clearFilter}>
          清除筛选
        </Button>
      )}
    </div>
  );
}
