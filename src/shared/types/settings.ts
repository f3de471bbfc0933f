import type { OutputFormat } from "./common";
import type {
  AliyunGreenConfig,
  CloudProviderConfigs,
  EmbeddingCloudProvider,
  EmbeddingProviderType,
  SuperResCloudProvider,
  SuperResProviderType,
} from "./provider";

/** The user's settings. A path or folder that is not set is "". */
export interface AppSettings {
  libraryRoot: string;
  /** Embedding similarity (0 to 1) from which two images count as the same design. */
  thresholdHard: number;
  /** Embedding similarity (0 to 1) from which a match is shown for confirmation. */
  thresholdGray: number;
  /** Stored, but no comparison reads it. */
  topK: number;
  /** Hamming distance up to which two perceptual hashes count as identical. A patch cannot change it. */
  phashExactThreshold: number;
  /** Hamming distance up to which they count as near duplicates. A patch cannot change it. */
  phashNearThreshold: number;
  exportFormat: ExportFormat;
  jpgQuality: number;
  /** In pixels. */
  proxyMaxEdge: number;
  embeddingModelVersion: string;
  /** A hand-picked vision model file; without one the file is found from `embeddingModelId`. */
  embeddingModelPath: string;
  /** A tier of `EMBEDDING_MODELS`; applies while the provider is the local one. */
  embeddingModelId: string;
  embeddingProvider: EmbeddingProviderType;
  /** A patch replaces the whole map. */
  embeddingCloudConfigs: CloudProviderConfigs<EmbeddingCloudProvider>;
  superresProvider: SuperResProviderType;
  superresModelPath: string;
  superresDevice: SuperResDevice;
  /** A patch replaces the whole map. */
  superresCloudConfigs: CloudProviderConfigs<SuperResCloudProvider>;
  /** A patch replaces the whole record. */
  infringementCloudConfig: AliyunGreenConfig;
  /** The folder into which risk images are copied. */
  riskLibraryRoot: string;
  lastImportExportDir: string;
  lastGalleryExportDir: string;
  lastConvertOutputDir: string;
  lastDedupeExportDir: string;
  lastSuperResOutputDir: string;
  lastCompressOutputDir: string;
  lastInfringementExportDir: string;
  removebgModelPath: string;
  lastRemoveBgOutputDir: string;
  theme: Theme;
  /** Whether this machine serves its library to LAN partners. */
  serverModeEnabled: boolean;
  serverModePort: number;
}

/** They are worked out, and no page can change them. */
export type ReadOnlySetting = "phashExactThreshold" | "phashNearThreshold";

/** An absent field keeps its value. */
export type SettingsPatch = Partial<Omit<AppSettings, ReadOnlySetting>>;

export type ExportFormat = "original" | OutputFormat;

/** "auto" looks for a GPU and falls back to the CPU. */
export type SuperResDevice = "auto" | "gpu" | "cpu";

export type Theme = "system" | "dark" | "light";
