/*
 * Shows what the table row of a risk entry has no room for: its review counts, image path,
 * description, keywords and the judgements merged into it. The component only reads the entry, and
 * snapshotText turns each merged judgement into one line.
 */
import { Badge } from "@renderer/components/ui";
import { utcToLocalTime } from "@renderer/lib/format/local-time";
import type { RiskEntry, RiskMergedSnapshot } from "@shared/types";
import { joinPresent, percentText } from "../format";
import { SOURCE_LABELS, VERDICT_CHIPS } from "./labels";

export function EntryDetail({ entry }: { entry: RiskEntry }) {
  const { imagePath, description, keywords, mergedRecords } = entry;
  // A lone judgement is not listed, since nothing was merged. Keywords and judgements are keyed by
  // position, which stays unique even when two of them are equal.
  return (
    <div className="flex flex-col gap-1.5 text-gray-400 wrap-anywhere">
      <p className="flex flex-wrap gap-x-4">
        <span>{`命中 ${entry.hitCount} 次`}</span>
        <span>{`确认有风险 ${entry.confirmedRisk} 次`}</span>
        <span>{`确认安全（误报） ${entry.falsePositive} 次`}</span>
        <span>{`误报率 ${percentText(entry.falsePositiveRate, 1)}`}</span>
      </p>
      <p className="flex flex-wrap gap-x-4">
        {!imagePath && <span>无图片（仅文字记录）</span>}
        {imagePath && !entry.hasEmbedding && <span className="text-warning">待识别</span>}
        <span className="text-gray-500">{imagePath ?? "（无图）"}</span>
      </p>
      {description && <p className="text-gray-200">{description}</p>}
      <p className="flex flex-wrap gap-1 empty:hidden">
        {keywords.map((keyword, index) => (
          <Badge key={index}>{keyword}</Badge>
        ))}
      </p>
      {mergedRecords.length > 1 && (
        <div>
          <p className="font-medium text-gray-200">{`合并了 ${mergedRecords.length} 次来源判定`}</p>
          {mergedRecords.map((snapshot, index) => (
            <p key={index}>{snapshotText(snapshot)}</p>
          ))}
        </div>
      )}
    </div>
  );
}

function snapshotText({ source, verdict, score, externalRef, at }: RiskMergedSnapshot): string {
  // The type check keeps a score of 0, which a plain truth test would drop. A suspect verdict from
  // a third party with score 0 and reference A1, but no time, reads "第三方检测 · 疑似 · 0 分 · #A1".
  const parts = [
    SOURCE_LABELS[source],
    VERDICT_CHIPS[verdict].label,
    typeof score === "number" && `${score} 分`,
    externalRef && `#${externalRef}`,
    // A package's source gives its time in its own form, mostly in its own local time.
    at?.endsWith("Z") ? utcToLocalTime(at) : at,
  ];
  return joinPresent(parts, " · ");
}
