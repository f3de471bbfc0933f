// The wording that the pages, the result files and the sorted export share.

import type {
  InfringementConclusion,
  InfringementCoverage,
  InfringementExportGroup,
  InfringementFindingSource,
  InfringementReview,
  InfringementSignalType,
  RiskCategory,
} from "@shared/types";

/** A colour by name: how it is drawn is the pages' business. */
export type ChipTone = "neutral" | "success" | "warning" | "danger" | "sky" | "indigo";

export const COVERAGE_META: Record<InfringementCoverage, { label: string; hint: string; chip: ChipTone }> = {
  none: { label: "未检测", hint: "本地风险库与云端都没有完成比对", chip: "neutral" },
  local_only: { label: "仅库内比对", hint: "仅比对本地风险库，云端未检测", chip: "sky" },
  cloud_only: { label: "仅云端检测", hint: "本地风险库为空或关闭，仅调用云端", chip: "indigo" },
  full: { label: "本地 + 云端", hint: "本地风险库与云端均已检测", chip: "success" },
};

/** `bar` colours the left edge of a result card. */
export const CONCLUSION_META: Record<
  InfringementConclusion,
  { label: string; chip: ChipTone; bar: "grey" | "emerald" | "amber" | "red" }
> = {
  not_checked: { label: "未检测", chip: "neutral", bar: "grey" },
  none: { label: "未发现风险", chip: "success", bar: "emerald" },
  medium: { label: "中风险", chip: "warning", bar: "amber" },
  high: { label: "高风险", chip: "danger", bar: "red" },
};

/** `dir` names the group's folder in an export sorted by group. */
export const EXPORT_GROUP_META: Record<
  InfringementExportGroup,
  { label: string; dir: string; chip: ChipTone }
> = {
  ready: { label: "可上架", dir: "可上架", chip: "success" },
  check: { label: "建议抽查", dir: "建议抽查", chip: "warning" },
  reject: { label: "不建议上架", dir: "不建议上架", chip: "danger" },
  unchecked: { label: "未检测", dir: "未检测", chip: "neutral" },
};

/** The comparison by look goes through whichever recognition the settings name. */
export function localCheckLabel(recognisesInCloud: boolean): string {
  return `本地风险库比对（${recognisesInCloud ? "图片会上传到云端识别服务 · 按量计费" : "免费 · 离线"}）`;
}

export const CATEGORY_LABELS: Record<RiskCategory, string> = {
  trademark: "商标",
  watermark: "水印",
  character: "IP 形象",
  patent: "外观专利",
  photo: "盗用实拍",
  text: "违规文字",
  font: "字体",
  pattern: "版权图案",
  taboo: "禁忌内容",
  other: "其他风险",
};

export const REVIEW_LABELS: Record<InfringementReview, string> = {
  unreviewed: "待人工确认",
  risk: "已确认有风险",
  safe: "已确认安全",
};

export const FINDING_SOURCE_LABELS: Record<InfringementFindingSource, string> = {
  sha256: "完全相同",
  phash: "构图近似",
  vector: "视觉近似",
  cloud: "云端审核",
};

export const SIGNAL_LABELS: Record<InfringementSignalType, string> = {
  keyword: "文件名关键词",
  meta: "提示",
};
