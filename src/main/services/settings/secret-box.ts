import { AppError } from "@shared/errors";
import { shell } from "@shell/index";

const SECRET_PREFIX = "enc1:";

/** Earlier versions stored secrets as they were typed. */
export function isPlainSecret(stored: string): boolean {
  return stored !== "" && !stored.startsWith(SECRET_PREFIX);
}

/** The text to store for a secret. It fails rather than hand the plain text back. */
export function encryptSecret(plain: string): string {
  if (!isPlainSecret(plain)) return plain;
  if (!shell.secrets.isAvailable()) throw storeUnavailable();
  try {
    return SECRET_PREFIX + shell.secrets.encrypt(plain).toString("base64");
  } catch {
    throw storeUnavailable();
  }
}

/** A secret that cannot be decrypted counts as not set, so that the user enters it again. */
export function decryptSecret(stored: string): string {
  if (!stored.startsWith(SECRET_PREFIX)) return stored;
  try {
    return shell.secrets.decrypt(Buffer.from(stored.slice(SECRET_PREFIX.length), "base64"));
  } catch {
    return "";
  }
}

function storeUnavailable(): AppError {
  return new AppError("E_STATE", "密钥没有保存。请允许 Gravomi 使用系统的钥匙串或凭据管理器，再保存一次");
}
