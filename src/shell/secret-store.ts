import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { SecretStore } from "./desktop-shell";

const CIPHER = "aes-256-gcm";
const KEY_BYTES = 32;
const IV_BYTES = 12;
const TAG_BYTES = 16;
/** A key store that the user has just denied would otherwise ask again at every read of the settings. */
const ASK_AGAIN_AFTER_MS = 60_000;

/** Where the one key is kept. `read` gives null when there is none yet and throws when it cannot tell. */
export interface KeyPlace {
  read(): string | null;
  write(key: string): void;
}

/** Encrypts with a random key that is made on first use. The bytes are nonce, tag, cipher text. */
export class KeyedSecretStore implements SecretStore {
  private knownKey?: Buffer;
  private lastRefusal?: { error: unknown; at: number };

  constructor(private readonly findKeyPlace: () => KeyPlace) {}

  isAvailable(): boolean {
    try {
      this.storedKey();
      return true;
    } catch {
      return false;
    }
  }

  encrypt(plain: string): Buffer {
    const iv = randomBytes(IV_BYTES);
    const cipher = createCipheriv(CIPHER, this.keyForWriting(), iv);
    const text = Buffer.concat([cipher.update(plain, "utf8"), cipher.final()]);
    return Buffer.concat([iv, cipher.getAuthTag(), text]);
  }

  decrypt(encrypted: Buffer): string {
    // Reading never makes a key: the right one may only be out of reach for the moment.
    const key = this.storedKey();
    if (!key) throw new Error("找不到密钥");
    const iv = encrypted.subarray(0, IV_BYTES);
    const decipher = createDecipheriv(CIPHER, key, iv, { authTagLength: TAG_BYTES });
    decipher.setAuthTag(encrypted.subarray(IV_BYTES, IV_BYTES + TAG_BYTES));
    return Buffer.concat([
      decipher.update(encrypted.subarray(IV_BYTES + TAG_BYTES)),
      decipher.final(),
    ]).toString();
  }

  protected storedKey(): Buffer | undefined {
    if (this.knownKey) return this.knownKey;
    const stored = this.askKeyPlace((place) => place.read());
    if (stored) this.knownKey = Buffer.from(stored, "base64");
    return this.knownKey;
  }

  private keyForWriting(): Buffer {
    const stored = this.storedKey();
    if (stored) return stored;
    const key = randomBytes(KEY_BYTES);
    this.askKeyPlace((place) => place.write(key.toString("base64")));
    this.knownKey = key;
    return key;
  }

  private askKeyPlace<T>(ask: (place: KeyPlace) => T): T {
    if (this.lastRefusal && Date.now() - this.lastRefusal.at < ASK_AGAIN_AFTER_MS)
      throw this.lastRefusal.error;
    try {
      return ask(this.findKeyPlace());
    } catch (error) {
      this.lastRefusal = { error, at: Date.now() };
      throw error;
    }
  }
}

/** A file that only its owner can read. */
export function keyFile(userDataDir: string): KeyPlace {
  const path = join(userDataDir, "secret.key");
  return {
    read: () => (existsSync(path) ? readFileSync(path, "utf8") : null),
    write: (key) => writeFileSync(path, key, { mode: 0o600, flush: true }),
  };
}
