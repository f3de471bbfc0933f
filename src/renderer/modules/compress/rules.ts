import { summaryLine } from "@renderer/components/tool-page";
import { formatFileSize } from "@renderer/lib/format/file-size";
import type { CompressItemResult, CompressSummary } from "@shared/types";

export function compressedItems({ items }: CompressSummary): CompressItemResult[] {
  return items.filter(({ status }) => status === "compressed");
}

/** The saving is a share of the compressed images alone. */
export function describeSummary(summary: CompressSummary): string {
  const { compressed, kept, savedBytes, items } = summary;
  const originalBytes = compressedItems(summary).reduce((sum, item) => sum + item.originalBytes, 0);
  const saving =
    compressed > 0 && `节省 ${formatFileSize(savedBytes)}（${formatShare(savedBytes / originalBytes)}）`;
  const missed = items.filter(({ missesThreshold }) => missesThreshold).length;
  return summaryLine(
    summary,
    [`压缩 ${compressed}`, missed > 0 && `其中 ${missed} 张透明图仍大于阈值`, `原样保留 ${kept}`],
    [saving],
  );
}

export function formatShare(share: number | undefined): string {
  return share === undefined ? "—" : `${(share * 100).toFixed(1)}%`;
}
