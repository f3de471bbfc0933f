// The settings that are JSON documents with secrets inside.

import { storedRecord } from "@main/lib/stored-json";
import { ALIYUN_GREEN, SETTING_KEYS } from "@shared/constants";
import { isRecord } from "@shared/is-record";
import type { AliyunGreenConfig } from "@shared/types";

type Json = Record<string, unknown>;
/** `place` tells the secrets of one document apart. */
type ConvertSecret = (secret: string, place: string) => string;

export interface CredentialForm {
  /** The row's document with its secrets as they are stored; the default for a missing or damaged row. */
  parse(stored: string | undefined): Json;
  /** A copy with every secret converted. */
  mapSecrets(document: Json, convert: ConvertSecret): Json;
}

export const providerMap: CredentialForm = {
  parse: parseRecord,
  mapSecrets: (configs, convert) =>
    Object.fromEntries(
      Object.entries(configs).flatMap(([provider, config]) =>
        isRecord(config)
          ? [[provider, convertFields(config, ["apiKey", "apiSecret"], convert, provider)]]
          : [],
      ),
    ),
};

export const moderationRecord: CredentialForm = {
  parse(stored) {
    const defaults = defaultModeration();
    const record = parseRecord(stored);
    const hasServices = Array.isArray(record.services) && record.services.length > 0;
    return { ...defaults, ...record, services: hasServices ? record.services : defaults.services };
  },
  mapSecrets: (record, convert) => convertFields(record, ["accessKeyId", "accessKeySecret"], convert),
};

/** By row key. */
export const CREDENTIAL_FORMS: ReadonlyMap<string, CredentialForm> = new Map([
  [SETTING_KEYS.embeddingCloudConfigs, providerMap],
  [SETTING_KEYS.superresCloudConfigs, providerMap],
  [SETTING_KEYS.infringementCloudConfig, moderationRecord],
]);

/** The secrets in a row's document, as they are stored; none for a row of another kind. */
export function storedSecrets(key: string, stored: string | undefined): string[] {
  const form = CREDENTIAL_FORMS.get(key);
  return form ? [...secretsByPlace(form, form.parse(stored)).values()] : [];
}

/** Without the empty ones. */
export function secretsByPlace(form: CredentialForm, document: Json): Map<string, string> {
  const secrets = new Map<string, string>();
  form.mapSecrets(document, (secret, place) => {
    if (secret) secrets.set(place, secret);
    return secret;
  });
  return secrets;
}

function defaultModeration(): AliyunGreenConfig {
  return {
    accessKeyId: "",
    accessKeySecret: "",
    endpoint: ALIYUN_GREEN.defaultEndpoint,
    region: ALIYUN_GREEN.defaultRegion,
    services: ["aigcViolationDetection", "advertisingCheck"],
  };
}

function parseRecord(stored: string | undefined): Json {
  return storedRecord(stored) ?? {};
}

function convertFields(record: Json, names: string[], convert: ConvertSecret, owner = ""): Json {
  const converted = names.map((name) => [name, convert(String(record[name] ?? ""), `${owner} ${name}`)]);
  return { ...record, ...Object.fromEntries(converted) };
}
