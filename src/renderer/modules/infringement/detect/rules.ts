import { cloudFailuresOf } from "@shared/infringement-groups";
import type {
  InfringementCloudStatus,
  InfringementCostPreview,
  InfringementParams,
  InfringementReview,
  InfringementReviewResult,
  InfringementSummary,
} from "@shared/types";
import { joinPresent } from "../format";

export type CheckOptions = Required<Omit<InfringementParams, "paths" | "cloudServices">>;

export const DEFAULT_OPTIONS: CheckOptions = {
  local: true,
  cloud: false,
  forceCloud: false,
  incremental: false,
  preset: "standard",
};

/** Why a check cannot begin; null when it can. */
export function refusalOf(
  imageCount: number,
  { local, cloud }: CheckOptions,
  status?: InfringementCloudStatus,
): string | null {
  if (imageCount === 0) return "请先选择图片（可多选）或文件夹，或直接拖入图片";
  if (!local && !cloud) return "请至少开启「本地风险库比对」或「云端内容安全检测」";
  if (!cloud) return null;
  if (!status?.configured) return "云端密钥未配置，请先到设置中配置阿里云 AccessKey";
  return status.services.length === 0 ? "请先到设置页勾选至少一个云端审核服务" : null;
}

export function costText(
  preview: InfringementCostPreview | null,
  imageCount: number,
  serviceCount: number,
): string {
  if (!preview)
    return `本次最多约 ${imageCount * serviceCount} 次云端调用（${imageCount} 张 × ${serviceCount} 个服务）`;
  const { total, uniqueContents, cacheHits, estCalls, cloudNew, cloudSupplement, services } = preview;
  return (
    `本次 ${total} 张（其中不同的图 ${uniqueContents} 张）：${cacheHits} 张沿用上次的结果，不收费；` +
    `最多 ${estCalls} 次云端调用计费（${cloudNew} 张新图 × ${services.length} 个服务，另有 ${cloudSupplement} 张补查缺的服务）。` +
    "本地命中高风险的图不上传，最终计费以检测结果为准。"
  );
}

export function costHint(
  preview: InfringementCostPreview | null,
  options: CheckOptions,
  recognisesInCloud: boolean,
): string {
  if (options.local && recognisesInCloud) return "识别已设为云端服务：本地比对也会上传图片并计费";
  if (!options.cloud) return "本次仅本地比对，不产生云端费用";
  return preview?.estCalls === 0 ? "预计本次不产生云端费用（全部沿用上次的结果）" : "";
}

/** What the seller must hear before any count; null for a check that did all that it was asked to. */
export function shortfallOf(summary: InfringementSummary): string | null {
  const cloudFailures = cloudFailuresOf(summary).length;
  const { failed, notChecked } = summary;
  const parts = [
    cloudFailures > 0 && `${cloudFailures} 张未完成云端检测`,
    cloudFailures === 0 && notChecked > 0 && `${notChecked} 张未检测`,
    failed.length > 0 && `${failed.length} 张处理失败`,
  ];
  return parts.some(Boolean) ? `${joinPresent(parts, "，")}，不代表图片安全` : null;
}

/** Unlike a check whose cloud failed, which covers nothing either. */
export function hadNoSource({ coverage, cloudServicesCalled }: InfringementSummary): boolean {
  return coverage === "none" && cloudServicesCalled.length === 0;
}

export function withReview(
  summary: InfringementSummary,
  shas: string[],
  review: InfringementReview,
): InfringementSummary {
  const reviewed = new Set(shas);
  return {
    ...summary,
    items: summary.items.map((item) => (reviewed.has(item.sha256) ? { ...item, review } : item)),
  };
}

export function reviewNotice(
  opening: string,
  { addedEntries, negativeSamples }: InfringementReviewResult,
): string {
  return joinPresent(
    [
      opening,
      addedEntries > 0 && `${addedEntries} 条记进风险库`,
      negativeSamples > 0 && `${negativeSamples} 条在风险库记为「确认安全」`,
    ],
    "，",
  );
}
