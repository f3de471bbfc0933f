import { Picture } from "@renderer/components/pictures";
import { Badge, Button, Checkbox, type Column, Table } from "@renderer/components/ui";
import { formatFileSize } from "@renderer/lib/format/file-size";
import { ThumbnailMemory, useThumbnailSrc } from "@renderer/lib/pictures/thumbnails";
import { clsx } from "clsx";
import { useEffect, useMemo, useState } from "react";
import { folderOf, type ReviewRow } from "./rules";
import type { Review } from "./use-review";

const ROW_HEIGHT_PX = 105;

const FOLDER_COLUMN: Column<ReviewRow> = { header: "目录", widthPx: 96, cell: (row) => folderOf(row) || "—" };

const MATCH_COLUMN: Column<ReviewRow> = {
  header: "匹配状态",
  widthPx: 76,
  cell: ({ meta }) =>
    meta ? <span className="text-success">已匹配</span> : <span className="text-warning">无元信息</span>,
};

const META_COLUMNS: Column<ReviewRow>[] = [
  { header: "产品ID", cell: ({ meta }) => <Lines text={meta?.productId || "—"} /> },
  { header: "标题", cell: ({ meta }) => <Lines text={meta?.title || "—"} /> },
  { header: "元素描述", cell: ({ meta }) => <Lines text={meta?.elementDesc || "—"} /> },
  { header: "备注", cell: ({ meta }) => <Lines text={meta?.note || "—"} /> },
];

interface ReviewTableProps {
  review: Review;
  disabled: boolean;
}

export function ReviewTable({ review, disabled, showMatch }: ReviewTableProps & { showMatch: boolean }) {
  const { rows, visibleRows, checked, duplicatePaths } = review;
  const showFolder = useMemo(() => visibleRows.some(folderOf), [visibleRows]);
  const showMeta = review.matchStats !== null;
  const [memory] = useState(() => new ThumbnailMemory());
  useEffect(() => memory.keepOnly(new Set(rows.map(({ path }) => path))), [memory, rows]);

  const columns: Column<ReviewRow>[] = [
    tickColumn({ review, disabled }),
    {
      header: "图片",
      widthPx: 112,
      cell: ({ path }) => <Thumbnail path={path} memory={memory} isFaded={!checked.has(path)} />,
    },
    {
      header: "文件名",
      widthPx: showMeta ? 180 : undefined,
      cell: (row) => <FileName row={row} isDuplicate={duplicatePaths.has(row.path)} />,
    },
    ...(showFolder ? [FOLDER_COLUMN] : []),
    ...(showMatch ? [MATCH_COLUMN] : []),
    ...(showMeta ? META_COLUMNS : []),
    removeColumn({ review, disabled }),
  ];

  return (
    <Table
      label="待入库图片"
      className="mx-6 mb-3 flex-1"
      columns={columns}
      rows={visibleRows}
      rowKey={({ path }) => path}
      rowHeightPx={ROW_HEIGHT_PX}
      rowClassName={({ path }) => !checked.has(path) && "bg-selected text-gray-500 dark:bg-black/50"}
      empty="当前筛选下没有图片，切换上方「全部」查看完整列表"
    />
  );
}

function tickColumn({ review, disabled }: ReviewTableProps): Column<ReviewRow> {
  const { visibleRows, selectedItems, checked } = review;
  const isAnyTicked = selectedItems.length > 0;
  const areAllTicked = isAnyTicked && selectedItems.length === visibleRows.length;
  return {
    key: "tick",
    widthPx: 36,
    header: (
      <Checkbox
        title="全选 / 全不选"
        checked={areAllTicked}
        mixed={isAnyTicked && !areAllTicked}
        disabled={disabled || visibleRows.length === 0}
        onChange={({ target }) => review.toggleAll(target.checked)}
      />
    ),
    cell: ({ path, filename }) => (
      <Checkbox
        aria-label={filename}
        className="py-10"
        checked={checked.has(path)}
        disabled={disabled}
        onChange={() => review.toggleChecked(path)}
      />
    ),
  };
}

function removeColumn({ review, disabled }: ReviewTableProps): Column<ReviewRow> {
  return {
    header: "操作",
    widthPx: 68,
    cell: ({ path }) => (
      <Button
        variant="ghost"
        size="sm"
        className="-ml-2.5"
        title="从待入库列表移除"
        disabled={disabled}
        onClick={() => review.removeItem(path)}
      >
        移除
      </Button>
    ),
  };
}

function Thumbnail({ path, memory, isFaded }: { path: string; memory: ThumbnailMemory; isFaded: boolean }) {
  const thumbnail = useThumbnailSrc(path, undefined, memory);
  return (
    <Picture {...thumbnail} placeholder="…" className={clsx("size-24 rounded", isFaded && "opacity-40")} />
  );
}

/** The names and titles of a series differ only at their end, and a row has room for three lines. */
function Lines({ text, title = text, className }: { text: string; title?: string; className?: string }) {
  return (
    <p title={title} className={clsx("line-clamp-3 whitespace-normal wrap-anywhere", className)}>
      {text}
    </p>
  );
}

const DUPLICATE_HINT =
  "与其他勾选图片同名（去扩展名后一致），元信息按名称对应，会错配，请取消其一或重命名后分批入库";

function FileName({ row, isDuplicate }: { row: ReviewRow; isDuplicate: boolean }) {
  return (
    <>
      <div className="flex items-center gap-1.5">
        <Lines text={row.filename} title={row.relPath} className="font-medium" />
        {isDuplicate && (
          <Badge tone="danger" title={DUPLICATE_HINT}>
            同名
          </Badge>
        )}
      </div>
      <p className="text-2xs text-gray-500 tabular-nums">{formatFileSize(row.sizeBytes)}</p>
    </>
  );
}
