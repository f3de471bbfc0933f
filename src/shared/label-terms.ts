// How a label is taught, in the user's words: a description is "一句话", and manual links are "示例图".
// The labeller and the labels page both decide by this file, so they agree.

import type { EmbeddingCapability, Label, LabelWithCount } from "./types";

/** The labeller's strictness until the user has chosen one. */
export const DEFAULT_THRESHOLD = 0.5;

export const CLOUD_COST_HINT =
  "当前使用云端识别：以图搜图与 AI 打标按调用计费；对全库跑 AI 打标前，请先确认图库规模。";

/** What the current model can do with a description. */
export interface TextModeCtx {
  textAvailable: boolean;
  zhSupported: boolean;
}

/** "pending": AI is switched on, but it has neither an example nor a description to go by. */
export type LabelStatus = "manual" | "exemplar" | "text" | "pending";

export interface LabelStatusMeta {
  label: string;
  /** The badge's tone: grey, teal, violet or amber. */
  cls: "neutral" | "ai" | "reuse" | "warning";
  title: string;
}

export function textModeCtx(capability?: EmbeddingCapability | null): TextModeCtx {
  if (!capability?.textAvailable) return { textAvailable: false, zhSupported: false };
  return { textAvailable: true, zhSupported: capability.textLanguages.includes("zh") };
}

/** The sentence that images are compared with, or "". Names are Chinese, so not every model can use them. */
export function labelDescription(label: Pick<Label, "name" | "textPrompt">, ctx: TextModeCtx): string {
  if (!ctx.textAvailable) return "";
  return label.textPrompt?.trim() || (ctx.zhSupported ? label.name.trim() : "");
}

export function labelStatus(label: LabelWithCount, ctx: TextModeCtx): LabelStatus {
  if (!label.aiEnabled) return "manual";
  if (label.manualImageCount > 0) return "exemplar";
  return labelDescription(label, ctx) ? "text" : "pending";
}

export function labelStatusMeta(
  status: LabelStatus,
  label: LabelWithCount,
  ctx: TextModeCtx,
): LabelStatusMeta {
  const description = label.textPrompt?.trim();
  switch (status) {
    case "manual":
      return {
        label: "手动",
        cls: "neutral",
        title: "纯手动标签，AI 不会自动打它。与画面无关的状态类标签（如「出单」「待审」）建议保持这样",
      };
    case "exemplar":
      return {
        label: `示例 ${label.manualImageCount}`,
        cls: "ai",
        title: `用示例图教：已用 ${label.manualImageCount} 张手动标注图作为学习基准，AI 自动给相似图片打标`,
      };
    case "text":
      return {
        label: "一句话",
        cls: "reuse",
        title: description
          ? `用一句话教：按「${description}」匹配相似图片`
          : `用一句话教：描述留空，AI 直接拿标签名「${label.name}」当描述`,
      };
    case "pending":
      return {
        label: "待教",
        cls: "warning",
        title: ctx.textAvailable
          ? "AI 已开启但还没教：去图库给图片手动贴上它（示例图教），或写一句画面描述（一句话教）"
          : "AI 已开启，但当前识别组件不支持按描述匹配：去图库贴示例图，或到「设置 → 智能功能」下载「一句话打标」组件",
      };
  }
}

export function promptPlaceholder({ zhSupported }: TextModeCtx): string {
  return zhSupported
    ? "用一句话描述画面，如：戴墨镜的柴犬"
    : "Describe the visual, e.g. a photo of a dog wearing sunglasses";
}

export function promptEmptyHint({ textAvailable, zhSupported }: TextModeCtx): string {
  if (!textAvailable) return "当前识别组件不支持一句话描述；先去图库给该标签贴几张示例图，或到设置里启用";
  return zhSupported ? "留空 = AI 直接拿标签名当描述" : "当前模型只认英文描述，请填写英文句子";
}

export function vectorSkippedHint(count: number): string {
  return `${count} 张还没有识别，已跳过；做一次「同步盘点」后再打标即可补上`;
}
