import { SETTING_KEYS } from "@shared/constants";
import type { CloudProviderConfig } from "@shared/types";
import type { SettingRows } from "./store";

/** A provider map that takes the place of four flat rows. */
export interface Fold {
  mapKey: string;
  mapJson: string;
  legacyKeys: string[];
}

const GROUPS = [
  {
    prefix: "embedding",
    mapKey: SETTING_KEYS.embeddingCloudConfigs,
    providerKey: SETTING_KEYS.embeddingProvider,
  },
  {
    prefix: "superres",
    mapKey: SETTING_KEYS.superresCloudConfigs,
    providerKey: SETTING_KEYS.superresProvider,
  },
];

/** Earlier versions kept one set of credentials per capability, for whichever provider was chosen. */
export function pendingFolds(rows: SettingRows): Fold[] {
  return GROUPS.flatMap(({ prefix, mapKey, providerKey }) => {
    const legacyKeys = ["api_key", "api_secret", "api_endpoint", "model_name"].map(
      (name) => `${prefix}_${name}`,
    );
    const values = legacyKeys.map((key) => rows.get(key));
    if (rows.get(mapKey) || !values.some(Boolean)) return [];

    const [apiKey = "", apiSecret = "", apiEndpoint = "", modelName = ""] = values;
    const config: CloudProviderConfig = { apiKey, apiSecret, apiEndpoint, modelName };
    const provider = rows.get(providerKey) ?? "volcengine";
    return [{ mapKey, mapJson: JSON.stringify({ [provider]: config }), legacyKeys }];
  });
}
