/*
 * Runs the encrypted round trip on real key files and then the cases where the key is missing,
 * wrong or refused. `storeIn` builds a store with nothing cached, so a second one on the same
 * folder acts as a restart, and one on a fresh folder makes a key of its own.
 */
import { readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { tempDir } from "@kit/temp";
import { expect, it, vi } from "vitest";
import { KeyedSecretStore, keyFile } from "./secret-store";

const storeIn = (userData: string) => new KeyedSecretStore(() => keyFile(userData));

it("reads after a restart what it encrypted, with a key that only its owner can read", () => {
  const userData = tempDir();

  const encrypted = storeIn(userData).encrypt("密钥 sk-123");

  expect(encrypted.includes("sk-123")).toBe(false);
  expect(storeIn(userData).decrypt(encrypted)).toBe("密钥 sk-123");
  if (process.platform !== "win32") expect(statSync(join(userData, "secret.key")).mode & 0o777).toBe(0o600);
});

it("refuses bytes that were changed or that another key wrote", () => {
  const store = storeIn(tempDir());
  const changed = store.encrypt("sk-123");
  // The last byte is cipher text, behind 12 bytes of nonce and 16 of tag, so the flipped bit fails
  // the GCM check.
  changed[changed.length - 1]! ^= 1;

  expect(() => store.decrypt(changed)).toThrow();
  expect(() => store.decrypt(storeIn(tempDir()).encrypt("sk-123"))).toThrow();
});

it("makes no new key just because a secret could not be read", () => {
  const userData = tempDir();

  expect(() => storeIn(userData).decrypt(storeIn(tempDir()).encrypt("sk-123"))).toThrow();
  // A folder without a key still counts as available, because the first `encrypt` can make one.
  expect(storeIn(userData).isAvailable()).toBe(true);
  expect(readdirSync(userData)).toEqual([]);
});

it("is unavailable after a refusal, overwrites nothing, and does not ask again at once", () => {
  const write = vi.fn();
  const read = vi.fn(() => {
    throw new Error("denied");
  });
  const store = new KeyedSecretStore(() => ({ read, write }));

  expect([store.isAvailable(), store.isAvailable()]).toEqual([false, false]);
  // The second question falls within the 60 seconds after a refusal and gets the remembered error,
  // without another `read`.
  expect(read).toHaveBeenCalledOnce();
  expect(write).not.toHaveBeenCalled();
});
