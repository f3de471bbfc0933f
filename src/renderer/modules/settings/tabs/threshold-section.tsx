import { Button, Folded, InlineForm } from "@renderer/components/ui";
import { toastError } from "@renderer/stores/toast-store";
import type { AppSettings } from "@shared/types";
import { useState } from "react";
import { saveSettings } from "../actions";
import { Hint, Section } from "../layout";
import { ChoiceCard, InfoTip, SettingField, smallInputCls } from "../widgets";

const STRICT_PRESETS = [
  {
    id: "loose",
    label: "宽松",
    hard: 0.88,
    gray: 0.8,
    description: "图案差异不大也会提示，宁可多看几对、尽量不漏",
  },
  { id: "standard", label: "标准", hard: 0.92, gray: 0.85, description: "误报和漏报平衡，绝大多数图库推荐" },
  {
    id: "strict",
    label: "严格",
    hard: 0.96,
    gray: 0.9,
    description: "只有几乎一模一样才提示，图库很大、想少被打扰时用",
  },
];

const RAW_FIELDS = [
  { key: "thresholdHard", label: "自动判定线 ≥" },
  { key: "thresholdGray", label: "人工复核线 ≥" },
  { key: "topK", label: "比对候选数" },
] as const;

type Thresholds = Pick<AppSettings, (typeof RAW_FIELDS)[number]["key"]>;

export function ThresholdSection({ settings }: { settings: AppSettings }) {
  const { thresholdHard, thresholdGray, topK } = settings;
  const matched = STRICT_PRESETS.find(({ hard, gray }) => hard === thresholdHard && gray === thresholdGray);
  const [hard, gray] = [thresholdHard, thresholdGray].map((value) => `${Math.round(value * 100)}%`);

  return (
    <Section
      title="找重复图时，判定有多严格？"
      aside={
        <InfoTip text="软件会给每对图片打一个 0~100% 的相似度分数。高于「自动判定线」直接标记为重复并拦截入库；介于两条线之间的会放进「待你确认」列表，由你人工决定。" />
      }
    >
      <div className="flex gap-3">
        {STRICT_PRESETS.map((preset) => (
          <ChoiceCard
            key={preset.id}
            title={preset.label}
            recommended={preset.id === "standard"}
            chosen={preset === matched}
            onClick={() =>
              saveSettings(
                { thresholdHard: preset.hard, thresholdGray: preset.gray },
                `已切换为「${preset.label}」判定`,
              )
            }
          >
            {preset.description}
          </ChoiceCard>
        ))}
      </div>
      {!matched && <Hint warning>当前为自定义阈值，可在下方高级参数中查看或修改。</Hint>}
      <p className="text-xs text-gray-400">
        当前规则：相似度 ≥ <b>{hard}</b> 自动判定为重复；<b>{`${gray}~${hard}`}</b> 之间请你人工确认。
      </p>
      <Folded summary="⚙️ 高级参数（数字阈值 / 比对候选数，一般不用改）">
        <RawThresholds key={`${thresholdHard} ${thresholdGray} ${topK}`} stored={settings} />
        <Hint>
          {"两条判定线填 0~1 之间的小数（如 0.92 = 92%），且自动判定线必须高于人工复核线。"}
          {
            "比对候选数：每张图只和最相似的前 N 张做精确比较。图库特别大、去重太慢时可调小；担心漏判可调大（更慢）。"
          }
        </Hint>
      </Folded>
    </Section>
  );
}

function RawThresholds({ stored }: { stored: Thresholds }) {
  const [typed, setTyped] = useState<Partial<Record<keyof Thresholds, string>>>({});
  const read = (key: keyof Thresholds) => Number(typed[key] ?? stored[key]);

  function saveThresholds(): void {
    const patch = {
      thresholdHard: read("thresholdHard"),
      thresholdGray: read("thresholdGray"),
      topK: read("topK"),
    };
    const fault = thresholdFault(patch);
    if (fault) toastError(fault);
    else void saveSettings(patch, "高级参数已保存");
  }

  return (
    <InlineForm className="flex items-end gap-3" onSubmit={saveThresholds}>
      {RAW_FIELDS.map(({ key, label }) => (
        <SettingField
          key={key}
          label={label}
          className={smallInputCls}
          value={typed[key] ?? String(stored[key])}
          onChange={(text) => setTyped({ ...typed, [key]: text })}
        />
      ))}
      <Button type="submit">保存</Button>
    </InlineForm>
  );
}

function thresholdFault({ thresholdHard: hard, thresholdGray: gray, topK }: Thresholds): string | null {
  if (!(gray > 0 && hard > gray && hard <= 1)) return "需满足 0 < 人工复核线 < 自动判定线 ≤ 1";
  return Number.isInteger(topK) && topK >= 1 ? null : "比对候选数需为正整数";
}
