import { type Column, Table } from "@renderer/components/ui";
import { CATEGORY_LABELS, FINDING_SOURCE_LABELS } from "@shared/infringement-groups";
import type { InfringementFinding, InfringementResultItem } from "@shared/types";
import { useMemo } from "react";
import { joinPresent, percentText } from "../format";
import { Thumb } from "../thumb";
import type { ResultActions } from "./actions";
import { ConclusionChip, CoverageChip, ReviewText } from "./chips";
import type { Selection } from "./use-selection";
import { VerdictButtons } from "./verdict-buttons";

interface Row {
  key: string;
  item: InfringementResultItem;
  finding?: InfringementFinding;
}

const COLUMNS: Column<Row>[] = [
  { header: "图", widthPx: 56, cell: ({ item }) => <Thumb path={item.path} size={36} /> },
  {
    header: "文件",
    cell: ({ item }) => (
      <p title={item.path} className="line-clamp-2 whitespace-normal wrap-anywhere">
        {item.filename}
      </p>
    ),
  },
  { header: "结论", widthPx: 84, cell: ({ item }) => <ConclusionChip conclusion={item.conclusion} /> },
  { header: "覆盖度", widthPx: 88, cell: ({ item }) => <CoverageChip coverage={item.coverage} /> },
  {
    header: "风险等级",
    widthPx: 64,
    cell: ({ finding }) => (finding ? <ConclusionChip conclusion={finding.riskLevel} /> : "—"),
  },
  {
    header: "命中来源",
    widthPx: 72,
    cell: ({ finding }) => (finding ? FINDING_SOURCE_LABELS[finding.source] : "—"),
  },
  {
    header: "命中分类",
    widthPx: 64,
    cell: ({ finding }) =>
      finding && finding.category !== "other" ? CATEGORY_LABELS[finding.category] : "—",
  },
  { header: "命中标签 / 原因", cell: reasonText },
  {
    header: "相似度",
    widthPx: 58,
    align: "right",
    cell: ({ finding }) => percentText(finding?.similarity ?? null, 1),
  },
  {
    header: "置信度",
    widthPx: 56,
    align: "right",
    cell: ({ finding }) =>
      typeof finding?.confidence === "number" ? `${finding.confidence.toFixed(0)}%` : "—",
  },
];

/** Where rows are ticked. Otherwise the buttons show it, and the file names need the room. */
const REVIEW_COLUMN: Column<Row> = {
  header: "人工复核",
  widthPx: 88,
  cell: ({ item }) => <ReviewText review={item.review} />,
};

interface TableViewProps extends Pick<ResultActions, "onReview"> {
  items: InfringementResultItem[];
  selection: Selection;
}

export function TableView({ items, selection, onReview }: TableViewProps) {
  const rows = useMemo(() => items.flatMap(rowsOf), [items]);
  const isSelected = ({ item }: Row) => selection.shas.has(item.sha256);

  const tickColumn: Column<Row> = {
    header: "",
    widthPx: 36,
    // Its click reaches the row.
    cell: (row) => (
      <input
        type="checkbox"
        readOnly
        aria-label={`选中 ${row.item.filename}`}
        checked={isSelected(row)}
        className="block size-3.5"
      />
    ),
  };
  const verdictColumn: Column<Row> = {
    header: "复核",
    widthPx: 112,
    cell: ({ item }) => (
      <div className="flex gap-1">
        <VerdictButtons short review={item.review} onChoose={(verdict) => onReview(item.sha256, verdict)} />
      </div>
    ),
  };

  return (
    <Table
      label="检测结果"
      columns={selection.isOn ? [tickColumn, ...COLUMNS, REVIEW_COLUMN] : [...COLUMNS, verdictColumn]}
      rows={rows}
      rowKey={({ key }) => key}
      rowHeightPx={44}
      rowClassName={(row) => isSelected(row) && "bg-accent-soft"}
      onRowClick={selection.isOn ? ({ item }) => selection.toggle(item.sha256) : undefined}
      className="max-h-full"
    />
  );
}

function rowsOf(item: InfringementResultItem): Row[] {
  if (item.findings.length === 0) return [{ key: item.path, item }];
  return item.findings.map((finding, index) => ({ key: `${index}:${item.path}`, item, finding }));
}

function reasonText({ item, finding }: Row): string {
  if (finding)
    return joinPresent([finding.label, joinPresent([finding.entryDesc, finding.description], "；")], " · ");
  if (item.signals.length > 0) return `提示：${item.signals.map(({ label }) => label).join("；")}`;
  return item.conclusion === "not_checked" ? "未检测，不代表安全" : "无命中";
}
