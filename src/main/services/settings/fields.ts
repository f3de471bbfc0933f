import { DEFAULT_LAN_PORT } from "@shared/api";
import { DEFAULT_EMBEDDING_MODEL_ID, DEFAULT_THRESHOLDS, SETTING_KEYS } from "@shared/constants";
import type {
  AppSettings,
  EmbeddingProviderType,
  ReadOnlySetting,
  SettingsPatch,
  SuperResProviderType,
} from "@shared/types";
import { moderationRecord, providerMap } from "./credentials";
import {
  absolutePathOrNone,
  credentials,
  decimal,
  flag,
  integer,
  oneOf,
  type StoredForm,
  text,
  toNumber,
} from "./stored-forms";

type FieldName = keyof AppSettings;
type Field<Name extends FieldName> = Name extends ReadOnlySetting
  ? Pick<StoredForm<AppSettings[Name]>, "read">
  : StoredForm<AppSettings[Name]>;

/** Every setting with its limits and its default, in the order in which a patch is checked and written. */
const FIELDS: { [Name in FieldName]: Field<Name> } = {
  libraryRoot: absolutePathOrNone,
  thresholdHard: decimal(0, 1, DEFAULT_THRESHOLDS.hard),
  thresholdGray: decimal(0, 1, DEFAULT_THRESHOLDS.gray),
  topK: integer(1, 1000, DEFAULT_THRESHOLDS.topK),
  phashExactThreshold: { read: (stored) => toNumber(stored) ?? DEFAULT_THRESHOLDS.phashExact },
  phashNearThreshold: { read: (stored) => toNumber(stored) ?? DEFAULT_THRESHOLDS.phashNear },
  exportFormat: oneOf(["original", "png", "jpg"], "original"),
  jpgQuality: integer(1, 100, 90),
  proxyMaxEdge: integer(64, 4096, 1080),
  embeddingModelVersion: text("clip-vit-b32"),
  embeddingModelPath: text(""),
  embeddingModelId: text(DEFAULT_EMBEDDING_MODEL_ID),
  embeddingProvider: text<EmbeddingProviderType>("local-clip-onnx"),
  embeddingCloudConfigs: credentials(providerMap),
  superresProvider: text<SuperResProviderType>("local-onnx"),
  superresModelPath: text(""),
  superresDevice: oneOf(["auto", "gpu", "cpu"], "auto"),
  superresCloudConfigs: credentials(providerMap),
  infringementCloudConfig: credentials(moderationRecord),
  riskLibraryRoot: text(""),
  lastImportExportDir: text(""),
  lastGalleryExportDir: text(""),
  lastConvertOutputDir: text(""),
  lastDedupeExportDir: text(""),
  lastSuperResOutputDir: text(""),
  lastCompressOutputDir: text(""),
  lastInfringementExportDir: text(""),
  removebgModelPath: text(""),
  lastRemoveBgOutputDir: text(""),
  theme: oneOf(["system", "dark", "light"], "system"),
  serverModeEnabled: flag,
  serverModePort: integer(1024, 65535, DEFAULT_LAN_PORT),
};

const FIELD_NAMES = Object.keys(FIELDS) as FieldName[];

const ROW_KEYS: Record<FieldName, string> = {
  ...SETTING_KEYS,
  phashExactThreshold: "phash_exact_threshold",
  phashNearThreshold: "phash_near_threshold",
};

export const DEFAULT_SETTINGS = toSettings(new Map());

/** The record is frozen throughout, because one copy is shared by everybody who reads the settings. */
export function toSettings(rows: ReadonlyMap<string, string>): Readonly<AppSettings> {
  const fields = FIELD_NAMES.map((name) => [name, FIELDS[name].read(rows.get(ROW_KEYS[name]))]);
  return deepFreeze(Object.fromEntries(fields));
}

/**
 * The rows of the writable fields that the patch carries. Throws at the first value that is refused. `shown`
 * is what the patch was made from, and `stored` may hold more: a secret that could not be read.
 */
export function toRows(
  patch: SettingsPatch,
  shown: AppSettings,
  stored: ReadonlyMap<string, string>,
): Map<string, string> {
  const rows = new Map<string, string>();
  for (const name of FIELD_NAMES) {
    const field = FIELDS[name];
    const value: unknown = Reflect.get(patch, name);
    if (value === undefined || !("write" in field)) continue;
    const key = ROW_KEYS[name];
    rows.set(key, field.write(value, name, { shown: shown[name], stored: stored.get(key) }));
  }
  return rows;
}

function deepFreeze<T>(value: T): T {
  if (typeof value === "object" && value !== null) Object.values(value).forEach(deepFreeze);
  return Object.freeze(value);
}
