import { Badge, Button, Checkbox, Notice } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import { openSettings } from "@renderer/stores/ui-store";
import { ALIYUN_GREEN, INFRINGEMENT_PRESETS } from "@shared/constants";
import { localCheckLabel } from "@shared/infringement-groups";
import type { InfringementCloudStatus, RiskPreset } from "@shared/types";
import { entriesOf } from "../format";
import { type CheckOptions, costText } from "./rules";
import type { CheckStatus } from "./use-check-status";
import type { Cost } from "./use-cost-preview";

const PRESET_META: Record<RiskPreset, { label: string; hint: string }> = {
  strict: { label: "宁可多报", hint: "更容易命中；适合上架前高要求场景" },
  standard: { label: "标准", hint: "漏报和误报都不多，一般选它" },
  loose: { label: "只报把握大的", hint: "只报非常像的；适合批量初筛" },
};

const NOTE = "block text-xs text-gray-500";

interface OptionsBlockProps {
  options: CheckOptions;
  status: CheckStatus;
  cost: Cost;
  imageCount: number;
  disabled: boolean;
  onChange: (change: Partial<CheckOptions>) => void;
}

export function OptionsBlock({ options, status, cost, imageCount, disabled, onChange }: OptionsBlockProps) {
  const { cloud, riskCount } = status;
  const bind = (name: Exclude<keyof CheckOptions, "preset">) => ({
    disabled,
    checked: options[name],
    onChange: () => onChange({ [name]: !options[name] }),
  });

  return (
    <section aria-label="检测方式" className="card flex flex-col gap-3 p-4">
      <h2 className="font-semibold">检测方式</h2>
      <Checkbox {...bind("local")}>
        {localCheckLabel(status.recognisesInCloud)}
        <span className={NOTE}>
          {`按完全相同、构图近似、视觉近似和文件名关键词比对。当前风险库共 ${formatCount(riskCount)} 条`}
          {riskCount === 0 && <span className="text-warning">，不开云端时结论只能是「未检测」</span>}。
        </span>
      </Checkbox>
      <Checkbox {...bind("cloud")}>
        云端内容安全检测（阿里云 · 按次计费）
        {cloud?.configured ? <Badge tone="success">密钥已配置</Badge> : <Badge>未配置</Badge>}
        <span className={NOTE}>
          仅当本地没有命中高风险时才调云，帮你发现风险库之外的新风险；查过的图沿用上次的结果，不重复扣费。
        </span>
      </Checkbox>
      {options.cloud && <CloudDetails status={cloud} cost={cost} imageCount={imageCount} />}
      <PresetCards value={options.preset} disabled={disabled} onChange={(preset) => onChange({ preset })} />
      <Checkbox className="text-xs" {...bind("forceCloud")}>
        强制全部重新检测（不沿用上次的结果，增量检测时不生效；注意：会再次产生云端调用费用）
      </Checkbox>
      <Checkbox className="text-xs" {...bind("incremental")}>
        增量检测（查过的图沿用上次的结果，只检测新图）
      </Checkbox>
    </section>
  );
}

function CloudDetails({
  status,
  cost,
  imageCount,
}: {
  status?: InfringementCloudStatus;
  cost: Cost;
  imageCount: number;
}) {
  const toSettings = (
    <Button size="sm" onClick={() => openSettings("ai", "infringement")}>
      {status?.configured ? "去设置修改" : "去设置中配置"}
    </Button>
  );
  if (!status?.configured) {
    return (
      <Notice tone="warning" action={toSettings}>
        还没有配置阿里云 AccessKey。
      </Notice>
    );
  }
  return (
    <Notice action={toSettings}>
      <p className="flex flex-wrap items-center gap-1.5">
        已配置的审核服务（在设置页修改）
        {status.services.map((id) => (
          <Badge key={id} tone="accent">
            {ALIYUN_GREEN.services.find((service) => service.id === id)?.label ?? id}
          </Badge>
        ))}
      </p>
      <p className="mt-1">
        {cost.isEstimating ? "正在估算云端调用…" : costText(cost.preview, imageCount, status.services.length)}
      </p>
    </Notice>
  );
}

function PresetCards({
  value,
  disabled,
  onChange,
}: {
  value: RiskPreset;
  disabled: boolean;
  onChange: (preset: RiskPreset) => void;
}) {
  return (
    <fieldset disabled={disabled} className="grid grid-cols-3 gap-2">
      <legend className="mb-1 text-xs font-medium text-gray-400">检测预设</legend>
      {entriesOf(PRESET_META).map(([preset, { label, hint }]) => (
        <button
          key={preset}
          type="button"
          aria-pressed={preset === value}
          className="rounded-lg border px-3 py-2 text-left disabled:opacity-50 enabled:hover:border-gray-600 aria-pressed:border-accent! aria-pressed:bg-accent-soft"
          onClick={() => onChange(preset)}
        >
          <span className="flex items-center gap-1.5 font-medium">
            {label}
            {preset === "standard" && <Badge>默认</Badge>}
          </span>
          <span className="block text-xs text-gray-400">{hint}</span>
          <span
            className={NOTE}
          >{`构图差异 ≤ ${INFRINGEMENT_PRESETS[preset].phashThreshold} · 视觉相似度 ≥ ${INFRINGEMENT_PRESETS[preset].vectorThreshold}`}</span>
        </button>
      ))}
    </fieldset>
  );
}
