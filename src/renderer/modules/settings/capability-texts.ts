import type {
  EmbeddingCapability,
  RemoveBgCapability,
  SegmentCapability,
  SuperResCapability,
} from "@shared/types";

export interface CapabilityDescription {
  available: boolean;
  /** A cloud service is available as soon as it has a key: nothing tries the key before it is used. */
  isCloud?: boolean;
  /** What it runs on; shown only while it is available. */
  detail?: string;
  /** Shown only while it is not. */
  reason?: string;
}

const UNKNOWN: CapabilityDescription = { available: false };
const DEVICES = { cpu: "（CPU）", gpu: "（显卡加速）" };

export function describeEmbeddingCapability(
  capability: EmbeddingCapability | undefined,
  isCloud: boolean,
): CapabilityDescription {
  if (!capability) return UNKNOWN;
  const { available, reason, textAvailable } = capability;
  const detail = `${isCloud ? "云端识别" : "本机识别"} · 支持「一句话打标」：${textAvailable ? "是" : "否"}`;
  return { available, isCloud, reason, detail };
}

export function describeSuperResCapability(
  capability: SuperResCapability | undefined,
): CapabilityDescription {
  if (!capability) return UNKNOWN;
  const { available, reason, device, scales } = capability;
  const isCloud = device === "cloud";
  const place = isCloud ? "云端处理" : `本机${DEVICES[device]}`;
  return {
    available,
    isCloud,
    reason,
    detail: scales.length > 0 ? `${place} · 支持 ${scales.join(" / ")} 倍` : place,
  };
}

export function describeRemoveBgCapability(
  capability: RemoveBgCapability | undefined,
): CapabilityDescription {
  if (!capability) return UNKNOWN;
  const { available, reason, device } = capability;
  return { available, reason, detail: `本机处理${DEVICES[device]}` };
}

export function describeSegmentCapability(capability: SegmentCapability | undefined): CapabilityDescription {
  const description = describeRemoveBgCapability(capability);
  return capability
    ? { ...description, detail: `${description.detail} · ${capability.modelId}` }
    : description;
}

interface Diagnosed {
  libraryRoot: string;
  embedding?: EmbeddingCapability;
  superRes?: SuperResCapability;
  removeBg?: RemoveBgCapability;
}

/** The lines that a user copies for support. */
export function diagnosticLines({ libraryRoot, embedding, superRes, removeBg }: Diagnosed): string[] {
  const recognition = stateOf(embedding, ({ dim }) => `dim=${dim}`);
  const textTower = embedding
    ? `｜一句话打标：${embedding.textAvailable ? "启用" : "未启用"}｜输入 ${embedding.inputSize}px`
    : "";
  return [
    `图库路径：${libraryRoot || "（未配置）"}`,
    `识别/打标：${recognition}${textTower}`,
    `高清放大：${stateOf(superRes, ({ device, scales }) => `device=${device} 倍数=${scales.join("/")}`)}`,
    `一键抠图：${stateOf(removeBg, ({ device }) => `device=${device}`)}`,
  ];
}

function stateOf<Capability extends { available: boolean; modelId: string; reason?: string }>(
  capability: Capability | undefined,
  details: (capability: Capability) => string,
): string {
  if (!capability) return "检测中…";
  if (!capability.available) return `不可用：${capability.reason ?? "未知原因"}`;
  return `可用 model=${capability.modelId} ${details(capability)}`;
}
