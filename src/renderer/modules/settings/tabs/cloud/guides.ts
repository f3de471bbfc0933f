/**
 * Holds the instructions for getting a key as plain data, which `CloudGuide` looks up and draws.
 * An entry's key joins scene and provider with a colon, as in "embedding:aliyun", and must match
 * the string built there, or the guide does not appear. Text that several entries share, such as
 * the key prefix and the console links, is kept in constants.
 */
export interface GuideLink {
  label: string;
  url: string;
}

export interface CloudGuideEntry {
  title: string;
  /**
   * Drawn in this order as a numbered list, so the texts carry no numbers. Each text is also its
   * item's React key, so no two steps of one guide may be equal.
   */
  steps: string[];
  /**
   * Left out where there is no page to open, as for "superres:custom-http"; the button is then not
   * drawn.
   */
  link?: GuideLink;
  referral?: GuideLink;
  note?: string;
}

/**
 * Used in the guide steps and in the placeholder of the key input, so a change here shows in both.
 */
export const API_KEY_PREFIX = "sk-";
export const ACCESS_KEY_PREFIX = "LTAI";
export const ALIYUN_GREEN_REFERRAL_URL = "https://www.aliyun.com/product/lvwang";

/**
 * Spread into both Aliyun entries to fill `link` and `referral`; title, steps and note differ by
 * scene and stay in the entries.
 */
const MODEL_STUDIO = {
  link: { label: "打开阿里云百炼控制台", url: "https://bailian.console.aliyun.com/" },
  referral: {
    label: "查看阿里云百炼产品介绍",
    url: "https://www.aliyun.com/product/bailian",
  },
};

/** By scene and provider. */
export const CLOUD_GUIDES: Record<string, CloudGuideEntry> = {
  "embedding:aliyun": {
    title: "如何拿到阿里云百炼密钥（推荐：一把密钥可同时用于「识别打标」和「高清放大」）",
    steps: [
      "用阿里云账号登录「阿里云百炼」平台（首次使用按提示开通，有免费额度）。",
      "在「模型广场」找到「多模态向量 / multimodal-embedding」并开通服务。",
      `右上角头像 →「API-KEY 管理」→ 创建新的 API-KEY（以 ${API_KEY_PREFIX} 开头）。`,
      `复制这串 ${API_KEY_PREFIX} 密钥，粘贴到上方「API Key」输入框并保存。`,
    ],
    ...MODEL_STUDIO,
    note: `注意：要的是百炼 API-KEY（${API_KEY_PREFIX} 开头），不是阿里云主账号 / RAM 的 AccessKey。`,
  },
  "embedding:volcengine": {
    title: "如何拿到火山引擎方舟密钥",
    steps: [
      "登录火山引擎，进入「火山方舟」控制台。",
      "在模型列表中找到「多模态向量化」模型并开通。",
      "在「API Key 管理」中创建 API Key。",
      "复制后粘贴到上方「API Key」输入框并保存。",
    ],
    link: { label: "打开火山方舟控制台", url: "https://console.volcengine.com/ark" },
    note: "这套方舟 API Key 只能用于识别/打标；「高清放大」用的是另一套视觉智能 AccessKey/SecretKey。",
  },
  "embedding:tencent": {
    title: "如何拿到腾讯云混元密钥",
    steps: [
      "登录腾讯云，开通「混元大模型」服务。",
      "在「访问管理 CAM → API 密钥管理」创建 SecretId 与 SecretKey。",
      "分别粘贴到上方两个输入框并保存。",
    ],
    link: { label: "打开腾讯云混元控制台", url: "https://console.cloud.tencent.com/hunyuan" },
    note: "腾讯混元暂不支持「用一句话打标签」；需要该功能可选本机档或阿里云。",
  },
  "superres:aliyun": {
    title: "如何拿到阿里云万相密钥",
    steps: [
      "登录「阿里云百炼」平台。",
      "在「模型广场」找到「万相-通用图像编辑」并开通，高清放大用的就是它。",
      `在「API-KEY 管理」创建 API-KEY（${API_KEY_PREFIX} 开头），粘贴到上方并保存。`,
    ],
    ...MODEL_STUDIO,
    note: "如果你已在「图片去重 · AI 打标」页配置过阿里云百炼密钥，这里填同一把即可。",
  },
  "superres:volcengine": {
    title: "如何拿到火山视觉智能密钥",
    steps: [
      "登录火山引擎，开通「视觉智能」服务。",
      "在「访问密钥」中创建 AccessKey 与 SecretKey（与火山方舟的 API Key 不是同一套）。",
      "分别粘贴到上方两个输入框并保存。",
    ],
    link: { label: "打开视觉智能控制台", url: "https://console.volcengine.com/ai/overview" },
  },
  "superres:custom-http": {
    title: "自建 HTTP 接口说明",
    steps: [
      "适合有技术能力的用户：填写自建服务的 Base URL 与访问密钥。",
      "接口收发图片的格式见使用手册「高清放大 → 自建 HTTP 接口」。",
    ],
  },
};
