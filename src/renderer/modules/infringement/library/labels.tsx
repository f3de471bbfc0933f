import { Badge, type Tone } from "@renderer/components/ui";
import type { RiskKind, RiskSource, RiskVerdict } from "@shared/types";
import { entriesOf } from "../format";

export const SOURCE_LABELS: Record<RiskSource, string> = {
  temu: "Temu 违规",
  thirdparty: "第三方检测",
  manual: "手工录入",
  cloud: "云端命中",
};

export const KIND_LABELS: Record<RiskKind, string> = {
  image: "图像证据",
  text: "文字红线",
  negative: "确认安全",
};

/** The library stores the title of a safe picture with an older word for it, and so do its packages. */
export function shownTitle({ title }: { title: string }): string {
  return title.replace(/^负样本：/, `${KIND_LABELS.negative}：`);
}

export interface ChipLook {
  label: string;
  tone: Tone;
}

export const VERDICT_CHIPS: Record<RiskVerdict, ChipLook> = {
  violation: { label: "侵权", tone: "danger" },
  suspect: { label: "疑似", tone: "warning" },
  normal: { label: "安全", tone: "success" },
};

export function Chip({ label, tone, title }: ChipLook & { title?: string }) {
  return (
    <Badge tone={tone} title={title}>
      {label}
    </Badge>
  );
}

/** The options of a `Select`. */
export function Options({ labels }: { labels: Record<string, string> }) {
  return entriesOf(labels).map(([value, label]) => (
    <option key={value} value={value}>
      {label}
    </option>
  ));
}
