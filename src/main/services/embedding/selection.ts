/*
 * Reads the chosen model from the settings, where an empty provider stands for the local one and
 * an empty tier id for the default tier.
 */
import { DEFAULT_EMBEDDING_MODEL_ID, embeddingSpecVersion } from "@shared/constants";
import type { AppSettings } from "@shared/types";

export const LOCAL_PROVIDER = "local-clip-onnx";

export function usesLocalProvider({ embeddingProvider }: AppSettings): boolean {
  return !embeddingProvider || embeddingProvider === LOCAL_PROVIDER;
}

export function selectedTierId({ embeddingModelId }: AppSettings): string {
  return embeddingModelId || DEFAULT_EMBEDDING_MODEL_ID;
}

/**
 * Under a cloud provider the tier id plays no part, so changing it leaves the version as it is.
 */
export function selectedSpecVersion(settings: AppSettings): string {
  return usesLocalProvider(settings)
    ? embeddingSpecVersion("local", selectedTierId(settings))
    : embeddingSpecVersion("cloud", settings.embeddingProvider);
}
