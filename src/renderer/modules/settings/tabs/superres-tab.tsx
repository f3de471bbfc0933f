import { Select } from "@renderer/components/ui";
import { invoke } from "@renderer/lib/requests/invoke";
import { useCapabilityStore } from "@renderer/stores/capability-store";
import { SUPERRES_BUILTIN_MODELS, SUPERRES_CLOUD_ENDPOINTS } from "@shared/constants";
import type { AppSettings, SuperResCloudProvider as Cloud, SuperResDevice } from "@shared/types";
import { downloadModel, pickModelFile, saveSettings } from "../actions";
import { describeSuperResCapability } from "../capability-texts";
import { Hint, Section, TabFrame } from "../layout";
import { forgetDrafts, useDraft } from "../use-draft";
import { CapabilityStatusCard, InfoTip, ModeCards, SaveButton, SettingField } from "../widgets";
import { CloudGuide } from "./cloud/cloud-guide";
import { API_KEY_PREFIX } from "./cloud/guides";
import {
  API_KEY_FIELD,
  DefaultAddress,
  EndpointField,
  type ProviderOption,
  ProviderSelect,
} from "./cloud/provider-fields";
import { type ProviderForm, useProviderForm } from "./cloud/use-provider-form";
import { ModelFileSection } from "./model-file-section";

const SUPERRES_PROVIDER_OPTIONS: readonly ProviderOption<Cloud>[] = [
  {
    value: "aliyun",
    label: "阿里云 · 百炼万相（云端，推荐）",
    hint: "阿里云百炼一把密钥可同时用于「识别打标」和「高清放大」，最省事。",
  },
  {
    value: "volcengine",
    label: "火山引擎 · 视觉智能（云端）",
    hint: "火山视觉智能的 AccessKey/SecretKey 与火山方舟 API Key 是两套，请勿填混。",
  },
  { value: "custom-http", label: "自建 HTTP 接口（高级）" },
];

const withModel = (path: string) => ({ superresProvider: "local-onnx", superresModelPath: path }) as const;

export function SuperResTab({ settings }: { settings: AppSettings }) {
  // A stored provider that is no longer offered shows as this machine.
  const storedCloud =
    SUPERRES_PROVIDER_OPTIONS.find(({ value }) => value === settings.superresProvider)?.value ?? null;
  const form = useProviderForm<Cloud>("superres", storedCloud, settings.superresCloudConfigs, "aliyun");
  const [device, setDevice] = useDraft("superres", "device", settings.superresDevice);
  const capability = useCapabilityStore((state) => state.status?.superRes);
  const { cloud } = form;

  async function save(): Promise<void> {
    if (!form.checkKey()) return;
    const patch = {
      superresProvider: cloud ?? "local-onnx",
      superresDevice: device,
      superresCloudConfigs: form.configs,
    } as const;
    if (await saveSettings(patch, "放大模型配置已保存")) form.forgetSaved();
  }

  const bar = (
    <>
      <CapabilityStatusCard title="放大功能可用" {...describeSuperResCapability(capability)} />
      <SaveButton
        idleText={cloud ? "保存密钥" : "保存设置"}
        draftsOf="superres"
        unsaved={form.isUnsaved || device !== settings.superresDevice}
        onDiscard={() => forgetDrafts("superres")}
        onClick={save}
      />
    </>
  );

  return (
    <TabFrame
      title="高清放大"
      intro="把低分辨率图案按 2 / 3 / 4 倍放大并智能补细节。本机组件免费、离线；老旧电脑处理大图较慢时，也可以改用云端服务。"
      bar={bar}
    >
      <ModeCards
        isLocal={!cloud}
        usesCloud={storedCloud !== null}
        switchStep="点「保存设置」"
        onSelectLocal={() => form.handleProviderChange(null)}
        onSelectCloud={form.selectCloudMode}
      />
      {cloud ? (
        <CloudFields form={form} cloud={cloud} />
      ) : (
        <>
          <LocalModel path={capability?.modelPath ?? settings.superresModelPath} />
          <DeviceChoice device={device} onChange={setDevice} />
        </>
      )}
    </TabFrame>
  );
}

function LocalModel({ path }: { path: string }) {
  return (
    <ModelFileSection
      kind="superres"
      title="本机放大组件（下载一次即可离线使用）"
      path={path}
      placeholder="未下载 — 可直接点下方按钮下载，无需手动选文件"
      models={SUPERRES_BUILTIN_MODELS}
      onPick={() => pickModelFile("superres:pick-model-file", withModel)}
      onDownload={(modelId) =>
        downloadModel("superres", () => invoke("superres:download-model", { modelId }), withModel)
      }
    />
  );
}

function DeviceChoice({
  device,
  onChange,
}: {
  device: SuperResDevice;
  onChange: (device: SuperResDevice) => void;
}) {
  return (
    <Section
      framed
      title="硬件加速"
      aside={
        <InfoTip text="默认自动即可：能用显卡就用显卡，不行就退回 CPU（macOS 上始终用 CPU）。只有遇到崩溃或异常时才建议改成「仅使用 CPU」。" />
      }
    >
      <Select
        aria-label="硬件加速"
        value={device}
        onChange={(event) => onChange(event.target.value as SuperResDevice)}
      >
        <option value="auto">自动检测（推荐：GPU 不行就回退 CPU）</option>
        <option value="gpu">优先使用显卡（不行同样回退 CPU）</option>
        <option value="cpu">仅使用 CPU（最稳但最慢）</option>
      </Select>
    </Section>
  );
}

function CloudFields({ form, cloud }: { form: ProviderForm<Cloud>; cloud: Cloud }) {
  return (
    <div className="card flex flex-col gap-3 p-4">
      <ProviderSelect form={form} options={SUPERRES_PROVIDER_OPTIONS} />
      {cloud === "volcengine" ? (
        <>
          <SettingField
            secret
            label="AccessKey（访问密钥 ID）"
            placeholder="火山引擎 AccessKey"
            {...form.field("apiKey")}
          />
          <SettingField
            secret
            label="SecretKey"
            placeholder="火山引擎 SecretKey"
            {...form.field("apiSecret")}
          >
            <Hint>火山视觉服务需要同时填写 AccessKey 和 SecretKey。</Hint>
          </SettingField>
        </>
      ) : (
        <SettingField secret {...API_KEY_FIELD} {...form.field("apiKey")}>
          {cloud === "aliyun" && (
            <Hint warning>
              注意：要的是<span className="font-mono">百炼平台 API Key</span>
              {`（${API_KEY_PREFIX} 开头），不是阿里云主账号/RAM 的 AccessKey。`}
            </Hint>
          )}
        </SettingField>
      )}
      {cloud === "custom-http" ? (
        <EndpointField form={form} required>
          {"自定义接口约定：POST { image: dataURI, scale } + Bearer 鉴权，响应含 base64 图片或图片 URL。"}
        </EndpointField>
      ) : (
        <div className="grid grid-cols-2 gap-3">
          <EndpointField form={form}>
            <DefaultAddress url={SUPERRES_CLOUD_ENDPOINTS[cloud]} />
          </EndpointField>
          <SettingField
            label="模型/接口名（可选）"
            placeholder="留空使用厂商默认"
            {...form.field("modelName")}
          >
            <Hint>一般不用填；厂商换了模型时，可在这里填新的名字。</Hint>
          </SettingField>
        </div>
      )}
      <CloudGuide scene="superres" provider={cloud} />
    </div>
  );
}
