import type { CloudProviderConfig } from "@shared/types";

/** Defaults of the similarity settings; `AppSettings` says what each of them decides. */
export const DEFAULT_THRESHOLDS = { hard: 0.92, gray: 0.85, topK: 10, phashExact: 2, phashNear: 6 } as const;

/**
 * The row key of each setting that can be written. Some are internal rows and no fields of `AppSettings`;
 * the two perceptual-hash fields are missing because they are only ever read.
 */
export const SETTING_KEYS = {
  libraryRoot: "library_root",
  thresholdHard: "threshold_hard",
  thresholdGray: "threshold_gray",
  topK: "top_k",
  exportFormat: "export_format",
  jpgQuality: "jpg_quality",
  proxyMaxEdge: "proxy_max_edge",
  embeddingModelVersion: "embedding_model_version",
  embeddingModelPath: "embedding_model_path",
  embeddingModelId: "embedding_model_id",
  embeddingProvider: "embedding_provider",
  /** Internal: the `embeddingSpecVersion` with which the library's vectors were last rebuilt. */
  vectorSpecVersion: "vector_spec_version",
  /** Internal: which model file, or which cloud model at which endpoint, made those vectors. */
  vectorModelIdentity: "vector_model_identity",
  /** Internal: how far a rebuild has come that has not ended; "" without one. */
  vectorRebuild: "vector_rebuild",
  embeddingCloudConfigs: "embedding_cloud_configs",
  superresProvider: "superres_provider",
  superresModelPath: "superres_model_path",
  superresDevice: "superres_device",
  superresCloudConfigs: "superres_cloud_configs",
  infringementCloudConfig: "infringement_cloud_config",
  riskLibraryRoot: "risk_library_root",
  lastImportExportDir: "last_import_export_dir",
  lastGalleryExportDir: "last_gallery_export_dir",
  lastConvertOutputDir: "last_convert_output_dir",
  lastDedupeExportDir: "last_dedupe_export_dir",
  lastSuperResOutputDir: "last_superres_output_dir",
  lastCompressOutputDir: "last_compress_output_dir",
  lastInfringementExportDir: "last_infringement_export_dir",
  removebgModelPath: "removebg_model_path",
  lastRemoveBgOutputDir: "last_removebg_output_dir",
  /** Internal: "1" once all covers stored under absolute paths have moved into the library. */
  coversLegacyMigrated: "covers_legacy_migrated",
  /** Internal, and only the start of a key: the last number of a deleted group, one row for each code. */
  deletedGroupSeq: "deleted_group_seq",
  /** Internal: the missing folders of the library that the user has been told about, one a line. */
  missingFoldersTold: "missing_folders_told",
  theme: "theme",
  serverModeEnabled: "server_mode_enabled",
  serverModePort: "server_mode_port",
  /** Internal and secret: the bearer token of this machine's LAN service. */
  serverModeToken: "server_mode_token",
  /** Internal: the host to which this machine is connected as a partner; "" when it is not. */
  remoteBaseUrl: "remote_base_url",
  /** Internal and secret: the bearer token for that host. */
  remoteToken: "remote_token",
  /** Internal: whether the library tables hold a host's copy, or all that a backup of them holds. */
  libraryTablesHold: "library_tables_hold",
} as const;

export const EMPTY_CONFIG: CloudProviderConfig = {
  apiKey: "",
  apiSecret: "",
  apiEndpoint: "",
  modelName: "",
};
