/*
 * Shows one page of risk entries as a table with row actions, a detail row, a pager and a
 * confirmation before deletion. The page, offset and actions come from Entries; this component
 * itself remembers just which row is expanded and which entry is about to be deleted. The fixed
 * columns stand outside the component, while the action column is built inside it because its
 * buttons depend on that state.
 */
import {
  Badge,
  Button,
  type Column,
  ConfirmDialog,
  ListPlaceholder,
  Pager,
  Table,
} from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import { utcToLocalTime } from "@renderer/lib/format/local-time";
import { CATEGORY_LABELS } from "@shared/infringement-groups";
import type { RiskEntry } from "@shared/types";
import { useState } from "react";
import { percentText } from "../format";
import { Thumb } from "../thumb";
import { EntryDetail } from "./entry-detail";
import { Chip, type ChipLook, KIND_LABELS, SOURCE_LABELS, shownTitle, VERDICT_CHIPS } from "./labels";
import { type Entries, RISK_PAGE_SIZE } from "./use-entries";

/**
 * Looked up by an entry's healthSuggestion. "satisfies" keeps the exact keys, so a suggestion
 * without a chip here fails to compile.
 */
const HEALTH_CHIPS = {
  disable: { label: "建议停用", tone: "danger" },
  demote: { label: "建议降权", tone: "warning" },
  trusted: { label: "表现可信", tone: "success" },
} satisfies Record<string, ChipLook>;

/** The longer cells take two lines, so that the titles keep some room in the smallest window. */
const TWO_LINES = "text-2xs break-keep whitespace-normal text-gray-400";

/**
 * The title column has no width of its own and takes what the others leave. A new fixed column
 * therefore narrows the titles.
 */
const COLUMNS: Column<RiskEntry>[] = [
  { header: "图片", widthPx: 60, cell: (entry) => <EntryPicture {...entry} /> },
  { header: "类型", widthPx: 64, cell: ({ kind }) => KIND_LABELS[kind] },
  {
    header: "结论",
    widthPx: 62,
    cell: ({ verdict, demoted }) => (
      <div className="flex flex-col items-start gap-0.5">
        <Chip {...VERDICT_CHIPS[verdict]} />
        {demoted && <Badge>已降权</Badge>}
      </div>
    ),
  },
  {
    header: "标题",
    // Both lines are cut off when too long, so each repeats its full text as a tooltip.
    cell: (entry) => (
      <>
        <p title={shownTitle(entry)} className="truncate font-medium">
          {shownTitle(entry)}
        </p>
        {entry.description && (
          <p title={entry.description} className="truncate text-gray-500">
            {entry.description}
          </p>
        )}
      </>
    ),
  },
  {
    header: "类别 / 来源",
    widthPx: 76,
    cell: ({ category, source }) => (
      <>
        <p>{CATEGORY_LABELS[category]}</p>
        <p className="text-gray-500">{SOURCE_LABELS[source]}</p>
      </>
    ),
  },
  { header: "健康度", widthPx: 82, cell: (entry) => <Health {...entry} /> },
  {
    header: "状态",
    widthPx: 52,
    cell: ({ enabled }) => (
      <span className={enabled ? "text-success" : "text-gray-500"}>{enabled ? "启用" : "已停用"}</span>
    ),
  },
  {
    header: "录入时间",
    widthPx: 78,
    cell: ({ createdAt }) => <p className={TWO_LINES}>{utcToLocalTime(createdAt)}</p>,
  },
];

export function EntryTable({ entries }: { entries: Entries }) {
  const { page, offset, actions } = entries;
  // A single id, so opening one row closes another.
  const [expandedId, setExpandedId] = useState<number | null>(null);
  // Holds the whole entry rather than its id, so the dialog can still name it if the page of rows
  // changes meanwhile.
  const [deleting, setDeleting] = useState<RiskEntry | null>(null);
  // This return must stay below the hooks, which have to run in the same order at each render.
  // Once a page is there, the table is drawn whatever "failed" says.
  if (!page)
    return (
      <ListPlaceholder state={entries.failed ? "failed" : "loading"} title="" onRetry={entries.reload} />
    );

  const actionColumn: Column<RiskEntry> = {
    header: "操作",
    widthPx: 100,
    // Demotion is offered for entries judged a violation and not for suspect or normal ones.
    // Deletion just opens the dialog, whereas the two switches act at once.
    cell: (entry) => (
      <div className="grid grid-cols-[48px_auto] justify-items-start gap-x-2">
        <Button
          variant="link"
          aria-expanded={entry.id === expandedId}
          onClick={() => setExpandedId(entry.id === expandedId ? null : entry.id)}
        >
          {entry.id === expandedId ? "收起" : "详情"}
        </Button>
        <Button variant="link" onClick={() => actions.switchEnabled(entry)}>
          {entry.enabled ? "停用" : "启用"}
        </Button>
        {entry.verdict === "violation" && (
          <Button variant="link" onClick={() => actions.switchDemoted(entry)}>
            {entry.demoted ? "取消降权" : "降权"}
          </Button>
        )}
        <Button variant="link" className="col-start-2 text-danger" onClick={() => setDeleting(entry)}>
          删除
        </Button>
      </div>
    ),
  };

  // The pager counts from 1 and Entries from offset 0. With a page size of 50 and 120 entries,
  // offset 50 is page 2 of 3 and reads 51-100; on the last page the upper end is capped at 120.
  // This relies on the offset being a multiple of the page size.
  return (
    <>
      <Table
        label="风险条目"
        columns={[...COLUMNS, actionColumn]}
        rows={page.items}
        rowKey={({ id }) => id}
        rowHeightPx={52}
        detail={(entry) => entry.id === expandedId && <EntryDetail entry={entry} />}
        empty={
          entries.isFiltered
            ? "没有符合筛选条件的条目，试试清除筛选。"
            : "风险库还是空的。点「导入风险数据包」放进违规过的图，或点「新建文字红线」记下要避开的词。"
        }
      />
      {page.total > RISK_PAGE_SIZE && (
        <div className="self-center">
          <Pager
            page={offset / RISK_PAGE_SIZE + 1}
            pageCount={Math.ceil(page.total / RISK_PAGE_SIZE)}
            text={`第 ${offset + 1}-${Math.min(offset + RISK_PAGE_SIZE, page.total)} 条 / 共 ${formatCount(page.total)} 条`}
            onChange={(number) => entries.setOffset((number - 1) * RISK_PAGE_SIZE)}
          />
        </div>
      )}
      {deleting && (
        <ConfirmDialog
          open
          danger
          title="删除风险条目"
          confirmText="删除"
          onConfirm={() => {
            // The dialog closes without waiting for the deletion. The next line can still use the
            // entry, because the state change takes effect in the next render and not in this
            // closure.
            setDeleting(null);
            void actions.delete(deleting);
          }}
          onCancel={() => setDeleting(null)}
        >
          {`确认从风险库删除「${shownTitle(deleting)}」？删除后，检测时不再和它比对。`}
        </ConfirmDialog>
      )}
    </>
  );
}

/**
 * Text entries get a tile of the same 40 px as a thumbnail, which keeps the column even. The other
 * kinds pass their path on, even when it is missing.
 */
function EntryPicture({ kind, imagePath }: RiskEntry) {
  if (kind !== "text") return <Thumb path={imagePath} size={40} />;
  return (
    <div className="flex size-10 items-center justify-center rounded bg-selected text-gray-400">文字</div>
  );
}

/**
 * A suggestion takes the place of the raw figures, and the counts behind it move into the tooltip.
 * Without one, the cell shows hits and the false positive rate.
 */
function Health({ healthSuggestion, confirmedRisk, falsePositive, hitCount, falsePositiveRate }: RiskEntry) {
  if (healthSuggestion) {
    return (
      <Chip
        {...HEALTH_CHIPS[healthSuggestion]}
        title={`确认有风险 ${confirmedRisk} 次 / 误报 ${falsePositive} 次`}
      />
    );
  }
  // Rounded to whole percent to fit the narrow cell: a rate of 0.333 reads 33% here and 33.3% in
  // the detail row. The rate must not be broken across the two lines.
  return (
    <p className={TWO_LINES}>
      {`命中 ${hitCount} · `}
      <span className="whitespace-nowrap">{`误报率 ${percentText(falsePositiveRate, 0)}`}</span>
    </p>
  );
}
