// What the model services report about themselves. The pages enable their modules by it.

import type { SuperResScale } from "./superres";

export interface CapabilityStatus {
  embedding: EmbeddingCapability;
  superRes: SuperResCapability;
}

interface ModelCapability {
  available: boolean;
  modelId: string;
  /** Tells the user why the service is not available. */
  reason?: string;
}

export interface EmbeddingCapability extends ModelCapability {
  /** Length of a vector. */
  dim: number;
  /** Whether texts can be embedded too, as labelling by description needs. */
  textAvailable: boolean;
  /** Languages that the text tower understands ("en", "zh"); none without a text tower. */
  textLanguages: string[];
  /** The model's input edge in pixels. */
  inputSize: number;
}

/** While unavailable it has the model id "", no scales, both edges 0 and the device "cpu". */
export interface SuperResCapability extends ModelCapability {
  scales: SuperResScale[];
  /** In pixels, 0 for no limit. Larger inputs are scaled down first. */
  maxInputEdge: number;
  /** In pixels, 0 for no limit. Smaller inputs are enlarged to it first. */
  minInputEdge: number;
  device: InferenceDevice | "cloud";
  /** The local file in use, which after a move to another computer is not the stored one. */
  modelPath?: string;
}

export interface RemoveBgCapability extends ModelCapability {
  /** The file in use, which after a move to another computer is not the stored one. */
  modelPath?: string;
  device: InferenceDevice;
}

export interface SegmentCapability extends ModelCapability {
  device: InferenceDevice;
}

/** Where a local model actually runs. */
export type InferenceDevice = "gpu" | "cpu";

/** Whether the library's vectors were computed with the current model. */
export interface VectorSpaceStatus {
  /** Embedding is available and the versions differ: stored vectors cannot be compared with new ones. */
  stale: boolean;
  specVersion: string;
  /** The version of the last completed rebuild; null when there never was one. */
  storedSpecVersion: string | null;
  /** The running "rebuild-vectors" task. */
  rebuildTaskId: string | null;
}

/** One local model tier, as the model picker shows it. */
export interface EmbeddingModelStatus {
  id: string;
  label: string;
  description: string;
  dim: number;
  inputSize: number;
  textLanguages: string[];
  /** The image tower is downloaded or shipped; a hand-picked file counts for the active tier only. */
  visionReady: boolean;
  textReady: boolean;
  /** Vocabulary and merges are both present. */
  tokenizerReady: boolean;
  /** The image tower came with this installation. */
  builtinVision: boolean;
  /** The local provider is selected, with this tier. */
  active: boolean;
  platformCompatible: boolean;
}
