/*
 * Chooses what recognises pictures: a model on this computer or a cloud provider. Two states run
 * side by side, the stored setting and the provider form, and they may differ while a card has
 * been clicked but nothing saved. The form's choice decides which fields are drawn and whether a
 * save button exists; the stored setting decides what the status card claims. Saving a cloud
 * choice first checks the key, then asks for confirmation if the model would change, and then
 * writes the settings. The local choice has no save button here and takes effect through the
 * section for local models.
 */
import { ConfirmDialog, Folded, Notice } from "@renderer/components/ui";
import { invoke } from "@renderer/lib/requests/invoke";
import { useCapabilityStore } from "@renderer/stores/capability-store";
import { useIsPartnerMachine } from "@renderer/stores/remote-store";
import { toastSuccess } from "@renderer/stores/toast-store";
import { CLOUD_ENDPOINTS, CLOUD_MODELS } from "@shared/constants";
import type { AppSettings, EmbeddingCloudProvider as Cloud } from "@shared/types";
import { useState } from "react";
import { saveSettings } from "../actions";
import { describeEmbeddingCapability } from "../capability-texts";
import { Hint, TabFrame } from "../layout";
import { forgetDrafts } from "../use-draft";
import { CapabilityStatusCard, ModeCards, SaveButton, SettingField } from "../widgets";
import { CloudGuide } from "./cloud/cloud-guide";
import {
  API_KEY_FIELD,
  DefaultAddress,
  EndpointField,
  type ProviderOption,
  ProviderSelect,
} from "./cloud/provider-fields";
import { type ProviderForm, useProviderForm } from "./cloud/use-provider-form";
import { LocalModelsSection } from "./local-models-section";
import { ThresholdSection } from "./threshold-section";

/** By their documentation, neither vendor gives a picture the 512 numbers that the library stores. */
const MAY_NOT_FIT = "这家的识别结果可能与图库不兼容而无法使用，建议选阿里云。";

/**
 * The label is used twice: in the provider list and, looked up by value, in the confirmation
 * dialog. A provider missing from this list would show there as "undefined".
 */
const PROVIDER_OPTIONS: readonly ProviderOption<Cloud>[] = [
  {
    value: "volcengine",
    label: "火山引擎 · 方舟（云端）",
    hint: `注意：方舟密钥与「高清放大」所需的视觉智能密钥是两套。${MAY_NOT_FIT}`,
  },
  {
    value: "aliyun",
    label: "阿里云 · 百炼（云端）",
    hint: "推荐：同一把百炼密钥稍后还能直接用于「高清放大」。",
  },
  {
    value: "tencent",
    label: "腾讯云 · 混元（云端）",
    hint: `尚未用真实账号试过。腾讯混元暂不支持「用一句话打标签」。${MAY_NOT_FIT}`,
  },
];

/**
 * Both field sets have the same two names, key and secret, which feed apiKey and apiSecret of the
 * form. Only the wording differs by provider, so the stored shape stays the same.
 */
const TENCENT_FIELDS = {
  key: { label: "SecretId（访问密钥 ID）", placeholder: "腾讯云 SecretId" },
  secret: { label: "SecretKey（访问密钥）", placeholder: "腾讯云 SecretKey" },
};
const OTHER_FIELDS = {
  key: API_KEY_FIELD,
  secret: { label: "API Secret（选填，部分厂商需要）", placeholder: "选填" },
};

const INTRO = (
  <>
    软件靠一个识别组件看懂图片内容，<b>图片去重、以图搜图、AI 自动打标签</b>
    都用它。识别在本机免费完成；也可以改用云端服务（老旧电脑更快，需要密钥）。
  </>
);

export function EmbeddingTab({ settings }: { settings: AppSettings }) {
  const stored = settings.embeddingProvider;
  // The form knows cloud providers only, so the local setting is passed as null. The form's own
  // choice then comes back as a cloud provider or as nothing.
  const form = useProviderForm<Cloud>(
    "embedding",
    stored === "local-clip-onnx" ? null : stored,
    settings.embeddingCloudConfigs,
    "aliyun",
  );
  const capability = useCapabilityStore((state) => state.status?.embedding);
  const { cloud } = form;
  // Taken from the setting, whereas the form's choice can already be ahead of it. With local
  // stored and the cloud card clicked, this is false while the cloud fields are on screen.
  const usesCloud = stored !== "local-clip-onnx";
  const isPartner = useIsPartnerMachine();

  // The save button needs a provider in the form. With the local card selected there is none, and
  // the bar shrinks to the status card.
  const bar = (
    <>
      {/* By what is stored: a card that was only clicked does not say where pictures are recognised. */}
      <CapabilityStatusCard title="识别功能可用" {...describeEmbeddingCapability(capability, usesCloud)} />
      {cloud && <SaveCloud form={form} cloud={cloud} settings={settings} />}
    </>
  );

  return (
    <TabFrame title="图片去重 · AI 打标" intro={INTRO} bar={bar}>
      {isPartner && (
        <Notice tone="warning">
          已连接到主机：去重由主机识别；这台电脑的识别组件，断开连接后才能下载或切换。
        </Notice>
      )}
      <ModeCards
        isLocal={!cloud}
        usesCloud={usesCloud}
        switchStep="在下方点「切换到此档位」"
        onSelectLocal={() => form.handleProviderChange(null)}
        onSelectCloud={form.selectCloudMode}
      />
      {cloud ? <CloudFields form={form} cloud={cloud} /> : <LocalModelsSection />}
      <ThresholdSection settings={settings} />
    </TabFrame>
  );
}

interface CloudProps {
  form: ProviderForm<Cloud>;
  cloud: Cloud;
}

/**
 * Address and model name may stay empty: the provider's defaults are shown as a hint and a
 * placeholder, not written into the form.
 */
function CloudFields({ form, cloud }: CloudProps) {
  const fields = cloud === "tencent" ? TENCENT_FIELDS : OTHER_FIELDS;
  return (
    <div className="card flex flex-col gap-3 p-4">
      <ProviderSelect form={form} options={PROVIDER_OPTIONS} />
      <div className="grid grid-cols-2 gap-3">
        <SettingField secret {...fields.key} {...form.field("apiKey")} />
        <SettingField secret {...fields.secret} {...form.field("apiSecret")} />
      </div>
      <Folded summary="高级：自定义服务地址与模型名（默认不用填）">
        <EndpointField form={form}>
          <DefaultAddress url={CLOUD_ENDPOINTS[cloud]} />
        </EndpointField>
        <SettingField label="模型名（可选）" placeholder={CLOUD_MODELS[cloud]} {...form.field("modelName")}>
          <Hint>留空使用厂商默认模型名。</Hint>
        </SettingField>
      </Folded>
      <CloudGuide scene="embedding" provider={cloud} />
    </div>
  );
}

/**
 * Saving takes two steps, because a changed model means recognising the whole library again at a
 * cost. A new key for the same model skips the dialog.
 */
function SaveCloud({ form, cloud, settings }: CloudProps & { settings: AppSettings }) {
  const [isConfirming, setConfirming] = useState(false);
  const label = PROVIDER_OPTIONS.find(({ value }) => value === cloud)?.label;

  function start(): void {
    // The key is checked before the dialog opens, so nobody is asked to confirm costs for a form
    // that cannot be saved.
    if (!form.checkKey()) return;
    if (changesModel(form, cloud, settings)) setConfirming(true);
    else void save();
  }

  async function save(): Promise<void> {
    setConfirming(false);
    // Provider and configurations go in one call, so the switch is not stored without the key it
    // needs. If the save does not succeed, the drafts are kept and nothing is announced.
    if (!(await saveSettings({ embeddingProvider: cloud, embeddingCloudConfigs: form.configs }))) return;
    form.forgetSaved();
    // Asked after the save, to learn whether it set off a rebuild. The save already stands by
    // then, so a failure here becomes null and the plain success message is shown.
    const vectors = await invoke("embedding:vector-status").catch(() => null);
    toastSuccess(vectors?.rebuildTaskId ? "配置已保存：正在后台重新识别全图库" : "识别配置已保存");
  }

  return (
    <>
      <SaveButton
        idleText="保存密钥"
        draftsOf="embedding"
        unsaved={form.isUnsaved}
        onDiscard={() => forgetDrafts("embedding")}
        onClick={start}
      />
      <ConfirmDialog
        open={isConfirming}
        title="切换识别组件"
        confirmText="保存并重新识别全库"
        onConfirm={save}
        onCancel={() => setConfirming(false)}
      >
        <p>
          {`将改用「${label}」识别图片。`}
          {
            "保存后软件会在后台把全图库用新模型重新识别一遍（图库越大耗时越长，期间建议暂停使用去重和 AI 打标）。"
          }
        </p>
        <p className="my-2 text-warning">云端识别按调用计费：全库重算会按图片数量产生相应费用。</p>
        <p>
          已有的标签、手动标注和一句话描述<b>都不会丢</b>；之前 AI
          打的标签建议在重算完成后清除重打，避免新旧混用。
        </p>
      </ConfirmDialog>
    </>
  );
}

/** Another model name or address of the same provider also has the whole library recognised again, and paid for. */
function changesModel({ config }: ProviderForm<Cloud>, cloud: Cloud, settings: AppSettings): boolean {
  // A provider without a stored configuration counts as one with empty name and address. Without
  // the defaults, undefined would differ from an empty field and ask for a rebuild that nothing
  // calls for.
  const { modelName = "", apiEndpoint = "" } = settings.embeddingCloudConfigs[cloud] ?? {};
  // With aliyun stored and chosen and both fields as stored, this is false and the save goes
  // straight through. Typing a model name, or clearing a stored one, makes it true. The keys are
  // left out of the comparison on purpose of cost: they do not change the model.
  return (
    cloud !== settings.embeddingProvider ||
    config.modelName !== modelName ||
    config.apiEndpoint !== apiEndpoint
  );
}
