/** Volcengine Ark, Alibaba Cloud Model Studio (DashScope) and Tencent Cloud Hunyuan. */
export type EmbeddingCloudProvider = "volcengine" | "aliyun" | "tencent";

export type EmbeddingProviderType = "local-clip-onnx" | EmbeddingCloudProvider;

/** Volcengine visual intelligence, Alibaba Cloud Model Studio and an endpoint of the user's own. */
export type SuperResCloudProvider = "volcengine" | "aliyun" | "custom-http";

export type SuperResProviderType = "local-onnx" | SuperResCloudProvider;

/** Access to one cloud provider. Key and secret are stored encrypted but are plain text here. */
export interface CloudProviderConfig {
  /** The API key, or the access key of a provider that signs requests; "" when not configured. */
  apiKey: string;
  /** "" for a provider that needs no key pair. */
  apiSecret: string;
  /** The base URL; "" for the provider's default. */
  apiEndpoint: string;
  /** The model or request key; "" for the provider's default. */
  modelName: string;
}

/** Holds an entry only for the providers that the user has configured. */
export type CloudProviderConfigs<Provider extends string> = Partial<Record<Provider, CloudProviderConfig>>;

/**
 * Access to Alibaba Cloud content moderation. It takes the key pair of a sub-account with the moderation
 * permission, not a Model Studio API key; both halves are stored encrypted.
 */
export interface AliyunGreenConfig {
  accessKeyId: string;
  accessKeySecret: string;
  /** The host name of the regional service, without a scheme. */
  endpoint: string;
  /** The region id of the storage bucket to which images are uploaded for moderation. */
  region: string;
  /** Ids from `ALIYUN_GREEN.services`. */
  services: string[];
}
