/*
 * Sets up the infringement check: the folder for risk pictures and the access to the cloud review.
 * The two are saved differently. The folder is written as soon as it is picked, while the cloud
 * fields gather in a draft that is written by the save button in the bar. Each field reports just
 * its own change, the tab merges it into a new draft object, and saving relies on that object
 * being new after every edit.
 */
import { FolderPicker } from "@renderer/components/folder-picker";
import { Badge, Checkbox, Folded } from "@renderer/components/ui";
import { usePending } from "@renderer/lib/requests/use-pending";
import { ALIYUN_GREEN } from "@shared/constants";
import type { AliyunGreenConfig, AppSettings } from "@shared/types";
import { clsx } from "clsx";
import { saveSettings } from "../actions";
import { Hint, Section, TabFrame } from "../layout";
import { forgetDrafts, useDraft } from "../use-draft";
import { labelCls, SaveButton, SettingField } from "../widgets";
import { OutsideLink, STEPS_CLASS } from "./cloud/cloud-guide";
import { ACCESS_KEY_PREFIX, ALIYUN_GREEN_REFERRAL_URL, API_KEY_PREFIX } from "./cloud/guides";

const INTRO = (
  <>
    侵权自检的<b>本地风险库比对免费</b>
    {
      "（你导入的违规列表 / 手工录入的风险图；识别改用云端服务时，图片会上传到该服务并计费）。本地没有命中高风险时，才会调用阿里云「内容安全 · 图片审核增强版」做云端复核；"
    }
    检测过的图会记住结果，同一张图重复检测<b>不会再次调用、不会重复扣费</b>。
  </>
);

export function InfringementTab({ settings }: { settings: AppSettings }) {
  const stored = settings.infringementCloudConfig;
  // The draft starts from the stored configuration. The third value drives the unsaved mark of the
  // save button, and discarding drops the drafts under the same name, "infringement".
  const [form, setForm, isUnsaved] = useDraft("infringement", "cloud", stored);
  // The keys are trimmed here and not while typing, so the fields show what was entered until it
  // is saved. Endpoint and region are trimmed on every change instead and need nothing here.
  const keys = { accessKeyId: form.accessKeyId.trim(), accessKeySecret: form.accessKeySecret.trim() };
  // Judged by the stored keys, so typing into the fields does not yet claim a saved key. One key
  // alone is not enough: an ID without its secret still reads as not configured.
  const isConfigured = stored.accessKeyId !== "" && stored.accessKeySecret !== "";
  const saving = usePending(async () => {
    // The trimmed keys have to be spread last, or the untrimmed ones of the draft would overwrite
    // them.
    const sent = { ...form, ...keys };
    // The draft is replaced by what was sent only if it is still the object this save began with.
    // Someone who types during the request has made a new object, and that later edit is kept.
    if (await saveSettings({ infringementCloudConfig: sent }, "侵权自检云端配置已保存"))
      setForm((now) => (now === form ? sent : now));
  });

  const bar = (
    <>
      <p role="status" className="text-xs text-gray-400">
        {isConfigured
          ? "云端密钥已保存（未经验证），检测页可开启「云端内容安全检测」。"
          : "尚未配置云端密钥，目前只能使用本地风险库比对。"}
      </p>
      <SaveButton
        idleText="保存配置"
        saving={saving.isPending}
        draftsOf="infringement"
        unsaved={isUnsaved}
        onDiscard={() => forgetDrafts("infringement")}
        onClick={saving.start}
      />
    </>
  );

  // Every change is spread over the draft of this render and yields a new object. The identity
  // test in the save depends on this; a draft changed in place would look untouched.
  return (
    <TabFrame title="侵权自检" intro={INTRO} bar={bar}>
      <RiskFolder root={settings.riskLibraryRoot} />
      <CloudFields form={form} onChange={(change) => setForm({ ...form, ...change })} />
      <Guide />
    </TabFrame>
  );
}

/**
 * Stands apart from the draft: picking a folder saves it at once with its own message, and neither
 * the save button nor discarding affects it.
 */
function RiskFolder({ root }: { root: string }) {
  return (
    <Section title="风险图库文件夹（导入/录入前必须先选）">
      <FolderPicker
        value={root}
        title="选择风险图库文件夹"
        placeholder="点击选择文件夹…"
        onChange={(riskLibraryRoot) => saveSettings({ riskLibraryRoot }, "风险图库位置已保存")}
      />
      <Hint>
        {
          "从风险数据包导入或手工录入的风险图会复制到这个文件夹，自动按「来源 / 类别」分文件夹，同名的图也不会互相覆盖。"
        }
        {"它与归档图库各自独立，换机时这两个文件夹和应用数据文件夹都要搬走（见使用手册「备份与搬家」）。"}
      </Hint>
    </Section>
  );
}

interface CloudFieldsProps {
  form: AliyunGreenConfig;
  /**
   * Carries just the fields that changed. The receiver merges them, so a field does not need to
   * know the rest of the configuration.
   */
  onChange: (change: Partial<AliyunGreenConfig>) => void;
}

/**
 * Holds no state of its own: values come from the draft, and edits go up as partial changes.
 * Endpoint and region lose outer spaces at each keystroke, so a space typed at the end does not
 * appear.
 */
function CloudFields({ form, onChange }: CloudFieldsProps) {
  return (
    <div className="card flex flex-col gap-3 p-4">
      <SettingField
        secret
        label="AccessKey ID（阿里云 RAM 访问密钥）"
        placeholder={`${ACCESS_KEY_PREFIX} 开头的 RAM AccessKey ID`}
        value={form.accessKeyId}
        onChange={(accessKeyId) => onChange({ accessKeyId })}
      >
        <Hint warning>
          {`注意：这里要填的是阿里云 RAM 账号的 AccessKey（${ACCESS_KEY_PREFIX} 开头），不是百炼平台 ${API_KEY_PREFIX} 开头的 API Key，两者不通用。`}
        </Hint>
      </SettingField>
      <SettingField
        secret
        label="AccessKey Secret"
        placeholder="RAM AccessKey Secret"
        value={form.accessKeySecret}
        onChange={(accessKeySecret) => onChange({ accessKeySecret })}
      >
        <Hint>密钥加密后保存在本机，仅用于云端内容安全检测。</Hint>
      </SettingField>
      <Services ticked={form.services} onChange={(services) => onChange({ services })} />
      <Folded summary="高级：接入端点与地域（默认不用改）">
        <SettingField
          label="API 接入点（Endpoint）"
          className="font-mono"
          placeholder={ALIYUN_GREEN.defaultEndpoint}
          value={form.endpoint}
          onChange={(text) => onChange({ endpoint: text.trim() })}
        />
        <SettingField
          label="地域（Region）"
          className="font-mono"
          placeholder={ALIYUN_GREEN.defaultRegion}
          value={form.region}
          onChange={(text) => onChange({ region: text.trim() })}
        >
          <Hint>默认华东 2（上海）；如你的内容安全服务开通在其他地域请相应修改。</Hint>
        </SettingField>
      </Folded>
    </div>
  );
}

/**
 * Passes on a new list each time and leaves the given one as it is. With [a, b], unticking a gives
 * [b], and ticking it again gives [b, a]: the list follows the order of clicks, while the boxes
 * keep the order of the constant. An empty list does not switch the cloud off, which is why it
 * brings up a warning.
 */
function Services({ ticked, onChange }: { ticked: string[]; onChange: (ticked: string[]) => void }) {
  return (
    <fieldset className="flex flex-col gap-2">
      <legend className={clsx(labelCls, "mb-1")}>云端审核服务（勾选的服务逐张逐次调用、分别计费）</legend>
      {ALIYUN_GREEN.services.map(({ id, label, price, desc }) => (
        <Checkbox
          key={id}
          className="rounded-lg border p-3 has-checked:border-accent"
          checked={ticked.includes(id)}
          onChange={({ target }) =>
            onChange(target.checked ? [...ticked, id] : ticked.filter((other) => other !== id))
          }
        >
          <span className="mr-2 font-medium">{label}</span>
          <Badge>{price}</Badge>
          <span className="block text-xs text-gray-400">{desc}</span>
        </Checkbox>
      ))}
      {ticked.length === 0 && (
        <Hint warning>
          一项都不勾选时，会按默认调用全部服务并计费；不想用云端，请在检测页关闭「云端内容安全检测」。
        </Hint>
      )}
    </fieldset>
  );
}

function Guide() {
  // Takes the text before the first dot, so "a.b.c" gives "a". This needs the default endpoint to
  // be a bare host name, since a leading scheme would end up in the label.
  const [hostLabel] = ALIYUN_GREEN.defaultEndpoint.split(".");
  return (
    <Section title="开通指引（首次使用约 5 分钟）">
      <ol className={STEPS_CLASS}>
        <li>
          登录阿里云控制台，搜索并开通<b>「内容安全」</b>服务，确认开通的是<b>图片审核增强版</b>
          {`（接入域名 ${hostLabel}，按量后付费）。`}
        </li>
        <li>
          在 RAM 访问控制中为子账号（或主账号）附加系统策略
          <code className="mx-1 rounded bg-hover px-1">{ALIYUN_GREEN.ramPolicy}</code>
          ，然后创建 AccessKey 填到上方。
        </li>
        <li>
          费用按实际调用次数结算，仅 HTTP 200
          的成功请求计费；本地风险库命中高风险的图片不会调云。具体价格以阿里云控制台为准。
        </li>
        <li>检测上传的图片只在阿里云临时 OSS 保留约 30 分钟用于审核，不占用你自己的 OSS 存储空间。</li>
      </ol>
      <OutsideLink
        label="查看阿里云内容安全产品介绍"
        url={ALIYUN_GREEN_REFERRAL_URL}
        className="self-start text-xs"
      />
    </Section>
  );
}
