/*
 * Shows the outcome of a compression run: a summary line, the failures and a table of the images
 * that were compressed. Images kept as they were count in the summary but get no row. The button
 * in each row and the one for the folder share a helper that has an output shown by its name.
 */
import { ResultPanel } from "@renderer/components/tool-page";
import { Button, type Column, Table } from "@renderer/components/ui";
import { formatFileSize } from "@renderer/lib/format/file-size";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import type { CompressItemResult, CompressSummary } from "@shared/types";
import { compressedItems, describeSummary, formatShare } from "./rules";

const STILL_TOO_LARGE = "仍大于阈值：再压会丢掉更多颜色，请先把图片尺寸改小";

/**
 * Defined outside the component, so the columns stay the same array from one render to the next.
 */
const COLUMNS: Column<CompressItemResult>[] = [
  { header: "文件", cell: ({ file }) => file },
  { header: "压缩前", widthPx: 100, align: "right", cell: (item) => formatFileSize(item.originalBytes) },
  {
    header: "压缩后",
    widthPx: 100,
    align: "right",
    // The colour and the tooltip depend on the same flag, so a highlighted size also has its
    // explanation.
    cell: ({ outputBytes, missesThreshold }) => (
      <span
        className={missesThreshold ? "text-warning" : undefined}
        title={missesThreshold ? STILL_TOO_LARGE : undefined}
      >
        {formatFileSize(outputBytes)}
      </span>
    ),
  },
  { header: "压缩率", widthPx: 80, align: "right", cell: ({ ratio }) => formatShare(ratio) },
  {
    header: "",
    widthPx: 64,
    align: "right",
    cell: (item) => (
      <Button variant="link" title="在文件夹中显示" onClick={() => reveal(item)}>
        显示
      </Button>
    ),
  },
];

export function CompressResults({ summary }: { summary: CompressSummary }) {
  // Taken from all items, not from the compressed rows, so the folder can be opened even when
  // every image was kept. Without items there is no button.
  const [first] = summary.items;
  const rows = compressedItems(summary);
  const openFolder = first && (
    <Button size="sm" title="在系统文件管理器中显示该输出文件" onClick={() => reveal(first)}>
      打开输出目录
    </Button>
  );

  return (
    <ResultPanel
      title="本次压缩结果"
      summary={describeSummary(summary)}
      actions={openFolder}
      failures={summary.failed}
    >
      {rows.length > 0 && (
        <Table
          label="已压缩的图片"
          className="max-h-64"
          columns={COLUMNS}
          rows={rows}
          rowKey={(row) => row.outputName}
        />
      )}
    </ResultPanel>
  );
}

/**
 * Only the output name is sent, not a folder. Errors end in `attempt`, so the click handlers can
 * ignore the promise.
 */
function reveal({ outputName }: CompressItemResult): Promise<boolean> {
  return attempt(() => invoke("compress:reveal-item", { name: outputName }));
}
