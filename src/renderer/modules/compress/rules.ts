/*
 * Works out, without any React, which items count as compressed, which names an output may get and
 * how the result line reads. The name forecast serves the page's search for files that would be
 * replaced. The result line and the table use the same filter, so they agree on what was
 * compressed.
 */
import { summaryLine } from "@renderer/components/tool-page";
import { formatFileSize } from "@renderer/lib/format/file-size";
import { outputStem } from "@shared/output-names";
import type { CompressItemResult, CompressSummary } from "@shared/types";

export function compressedItems({ items }: CompressSummary): CompressItemResult[] {
  return items.filter(({ status }) => status === "compressed");
}

/** A large picture becomes a JPG, or a PNG where it is transparent. Which of them only the run finds out. */
export function possibleOutputs(
  template: string,
  input: { filename: string; index: number; sizeBytes: number },
  thresholdBytes: number,
): string[] {
  // "a.JPEG" gives ".jpg", "a.JPG" keeps ".JPG", and a name without a dot gives an empty ending.
  const extension = /\.[^.]+$/.exec(input.filename)?.[0].replace(/^\.jpeg$/i, ".jpg") ?? "";
  const isJpg = extension.toLowerCase() === ".jpg";
  // An image exactly at the threshold counts as kept. A larger PNG may end up as either kind, so
  // both names are returned.
  const extensions = input.sizeBytes <= thresholdBytes ? [extension] : isJpg ? [".jpg"] : [".jpg", ".png"];
  return extensions.map((ending) => outputStem(template, input) + ending);
}

/** The saving is a share of the compressed images alone. */
export function describeSummary(summary: CompressSummary): string {
  const { compressed, kept, savedBytes, items } = summary;
  const originalBytes = compressedItems(summary).reduce((sum, item) => sum + item.originalBytes, 0);
  // With nothing compressed the sum is 0, and the guard skips the division. A saving of 6 MB on
  // originals of 10 MB reads 60.0%.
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
