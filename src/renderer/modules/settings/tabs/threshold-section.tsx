import { Button, FieldLabel, Folded, InlineForm, NumberField } from "@renderer/components/ui";
import { useIsPartnerMachine } from "@renderer/stores/remote-store";
import { toastError } from "@renderer/stores/toast-store";
import type { AppSettings } from "@shared/types";
import { useState } from "react";
import { saveSettings } from "../actions";
import { Hint, Section } from "../layout";
import { ChoiceCard, InfoTip, smallInputCls } from "../widgets";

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
] as const;

type Thresholds = Pick<AppSettings, (typeof RAW_FIELDS)[number]["key"]>;

export function ThresholdSection({ settings }: { settings: AppSettings }) {
  const { thresholdHard, thresholdGray } = settings;
  const isPartner = useIsPartnerMachine();
  const matched = STRICT_PRESETS.find(({ hard, gray }) => hard === thresholdHard && gray === thresholdGray);
  const [hard, gray] = [thresholdHard, thresholdGray].map((value) => `${Math.round(value * 100)}%`);

  return (
    <Section
      title="找重复图时，判定有多严格？"
      aside={
        <InfoTip text="「图片去重」和复用预检会给每对图片打一个 0~100% 的相似度分数。自去重时，高于「自动判定线」且像素核对一致的直接标记为重复；其余高于「人工复核线」的标为「待审核」，由你决定。入库不看这个分数，只跳过完全相同的文件。" />
      }
    >
      {isPartner && (
        <Hint warning>
          已连接到主机：现在按主机上的设置判定，要调整请在主机上改。这里的设置在断开后对本机图库生效。
        </Hint>
      )}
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
        自去重的当前规则：相似度 ≥ <b>{hard}</b> 且像素核对一致，自动判定为重复；其余 ≥ <b>{gray}</b>{" "}
        的请你人工确认。
      </p>
      <Folded summary="高级参数（数字阈值，一般不用改）">
        <RawThresholds key={`${thresholdHard} ${thresholdGray}`} stored={settings} />
        <Hint>两条判定线填 0~1 之间的小数（如 0.92 = 92%），且自动判定线必须高于人工复核线。</Hint>
      </Folded>
    </Section>
  );
}

function RawThresholds({ stored }: { stored: Thresholds }) {
  const { thresholdHard, thresholdGray } = stored;
  const [typed, setTyped] = useState<Thresholds>({ thresholdHard, thresholdGray });

  function saveThresholds(): void {
    const isValid = typed.thresholdGray > 0 && typed.thresholdHard > typed.thresholdGray;
    if (isValid) void saveSettings(typed, "高级参数已保存");
    else toastError("需满足 0 < 人工复核线 < 自动判定线 ≤ 1");
  }

  return (
    <InlineForm className="flex items-end gap-3" onSubmit={saveThresholds}>
      {RAW_FIELDS.map(({ key, label }) => (
        <FieldLabel key={key} label={label}>
          <NumberField
            className={smallInputCls}
            min={0}
            max={1}
            step={0.01}
            value={typed[key]}
            onChange={(value) => setTyped({ ...typed, [key]: value })}
          />
        </FieldLabel>
      ))}
      <Button type="submit">保存</Button>
    </InlineForm>
  );
}
