import type { RiskPreset } from "@shared/types";

/** How close an image must come to an entry of the risk library to make a finding. */
export interface InfringementMatchThresholds {
  /** Hamming distance up to which a finding is high risk. */
  readonly phashHigh: number;
  /** Hamming distance up to which there is a finding at all. */
  readonly phashThreshold: number;
  /** Cosine similarity from which a finding is high risk. */
  readonly vectorHigh: number;
  /** Cosine similarity from which there is a finding at all. */
  readonly vectorThreshold: number;
  /** Nearest risk-library vectors fetched for one image. */
  readonly topK: number;
}

export const INFRINGEMENT_MATCH: InfringementMatchThresholds = {
  phashHigh: 2,
  phashThreshold: 8,
  vectorHigh: 0.95,
  vectorThreshold: 0.9,
  topK: 8,
};

export const INFRINGEMENT_PRESETS: Readonly<Record<RiskPreset, InfringementMatchThresholds>> = {
  strict: { phashHigh: 4, phashThreshold: 12, vectorHigh: 0.93, vectorThreshold: 0.86, topK: 12 },
  standard: INFRINGEMENT_MATCH,
  loose: { phashHigh: 1, phashThreshold: 4, vectorHigh: 0.97, vectorThreshold: 0.94, topK: 5 },
};

/** Alibaba Cloud content moderation (image moderation, enhanced edition). */
export const ALIYUN_GREEN = {
  /** A host name, without a scheme. */
  defaultEndpoint: "green-cip.cn-shanghai.aliyuncs.com",
  defaultRegion: "cn-shanghai",
  apiVersion: "2022-03-02",
  /** The system policy that the user's sub-account needs. */
  ramPolicy: "AliyunYundunGreenWebFullAccess",
  /** Each service that the user ticks is a call of its own and is billed on its own. */
  services: [
    {
      id: "aigcViolationDetection",
      label: "AIGC 图片侵权检测",
      desc: "识别商标、特殊标识、知名人物/IP 等侵权元素，最贴近上架侵权自检场景（公测版）",
      price: "约 0.0015 元/次（1.5 元/千次）",
    },
    {
      id: "advertisingCheck",
      label: "营销素材检测",
      desc: "专为电商/营销图优化：广告法极限词、违禁品、色情涉政暴恐、广告引流二维码、特定物体等，一个服务覆盖通用基线+内容治理的大部分范围",
      price: "约 0.003 元/次（3 元/千次）",
    },
  ],
} as const;
