import { type DbService, dbService } from "@main/services/db";
import { logWarn } from "@main/services/logger";
import { errorMessage } from "@shared/errors";
import type { AppSettings, SettingsPatch } from "@shared/types";
import { shell } from "@shell/index";
import { CREDENTIAL_FORMS, storedSecrets } from "./credentials";
import { toRows, toSettings } from "./fields";
import { pendingFolds } from "./legacy-credentials";
import { decryptSecret, encryptSecret, isPlainSecret } from "./secret-box";
import { type SettingRows, SettingsStore } from "./store";

/** The one reader and writer of the settings. Secrets go in and come out as plain text. */
export class SettingsService {
  private readonly store: SettingsStore;
  private decoded: { from: SettingRows; settings: Readonly<AppSettings>; isFinal: boolean } | undefined;

  /** Told when secrets can be read that were given out as empty: models and pages still go by that. */
  onSecretsBack: () => unknown = () => {};

  constructor(private readonly dbService: DbService) {
    this.store = new SettingsStore(dbService);
  }

  /** Cheap enough for every path check: the rows are decoded once after each write. */
  getAll(): Readonly<AppSettings> {
    if (this.decoded?.isFinal && this.decoded.from === this.store.rows()) return this.decoded.settings;

    this.foldLegacyCredentials();
    this.writeBack(() => this.encryptPlainCredentials());
    const rows = this.store.rows();
    const isFinal = !waitsForSecretStore(rows);
    const settings = toSettings(rows);
    if (isFinal && this.decoded?.isFinal === false) queueMicrotask(() => this.onSecretsBack());
    this.decoded = { from: rows, settings, isFinal };
    return settings;
  }

  /** Nothing is written unless every field of the patch passes its check. */
  update(patch: SettingsPatch): Readonly<AppSettings> {
    const shown = this.decoded?.settings ?? this.getAll();
    this.writeRows(toRows(patch, shown, this.store.rows()));
    return this.getAll();
  }

  /** For the rows that are no fields of `AppSettings`, like `set`. */
  get(key: string): string | undefined {
    return this.store.get(key);
  }

  set(key: string, value: string): void {
    this.store.set(key, value);
  }

  /** "" when the row is missing or cannot be decrypted. */
  getSecret(key: string): string {
    const stored = this.store.get(key) ?? "";
    if (isPlainSecret(stored)) this.writeBack(() => this.setSecret(key, stored));
    return decryptSecret(stored);
  }

  setSecret(key: string, value: string): void {
    const replacesPlainText = isPlainSecret(this.store.get(key) ?? "");
    this.store.set(key, encryptSecret(value));
    if (replacesPlainText) this.erasePlainText();
  }

  private foldLegacyCredentials(): void {
    for (const { mapKey, mapJson, legacyKeys } of pendingFolds(this.store.rows())) {
      this.dbService.transaction(() => {
        this.store.set(mapKey, mapJson);
        for (const key of legacyKeys) this.store.delete(key);
      });
    }
  }

  private encryptPlainCredentials(): void {
    const encrypted = new Map<string, string>();
    for (const [key, form] of CREDENTIAL_FORMS) {
      if (!this.holdsPlainCredentials(key)) continue;
      encrypted.set(key, JSON.stringify(form.mapSecrets(form.parse(this.store.get(key)), encryptSecret)));
    }
    this.writeRows(encrypted);
  }

  private writeRows(rows: SettingRows): void {
    const replacesPlainText = [...rows.keys()].some((key) => this.holdsPlainCredentials(key));
    for (const [key, value] of rows) this.store.set(key, value);
    if (replacesPlainText) this.erasePlainText();
  }

  private holdsPlainCredentials(key: string): boolean {
    return storedSecrets(key, this.store.get(key)).some(isPlainSecret);
  }

  private writeBack(encryptInPlace: () => void): void {
    // The plain text could not be erased from the file now, and later nothing would show that it is there.
    if (this.dbService.connection.inTransaction) return;
    try {
      encryptInPlace();
    } catch {
      // The plain value still serves, and the next read tries again.
    }
  }

  private erasePlainText(): void {
    try {
      this.dbService.eraseDeletedContent();
    } catch (error) {
      logWarn("MAIN", `[settings] 清除数据库中残留的明文凭据失败: ${errorMessage(error)}`);
    }
  }
}

/** Whether a later read may do better: encrypt a plain secret, or decrypt one that reads as empty now. */
function waitsForSecretStore(rows: SettingRows): boolean {
  const secrets = [...CREDENTIAL_FORMS.keys()].flatMap((key) => storedSecrets(key, rows.get(key)));
  return secrets.some(isPlainSecret) || (secrets.length > 0 && !shell.secrets.isAvailable());
}

export const settingsService = new SettingsService(dbService);
