/*
 * Checks where the secret key goes on Linux when the system's key store refuses it. Each test
 * swaps the keyring module for a fake one, encrypts through a `KeyedSecretStore` on a fresh data
 * folder, and then looks for the key that was or wasn't left behind.
 */
import { createRequire } from "node:module";
import { afterTest } from "@kit/cleanup";
import { tempDir } from "@kit/temp";
import type { AppInfo } from "@shell/index";
import { expect, it } from "vitest";
import { KeyedSecretStore } from "../secret-store";
import { systemKeyPlace } from "./key-place";

/**
 * It shares its module cache with the `require` inside `systemKeyPlace`, so what is swapped here
 * is loaded there.
 */
const require = createRequire(import.meta.url);

/** Puts a key store of this machine's kind in the place of the operating system's. */
function installKeyStore(ask: (method: "read" | "write") => null): void {
  const path = require.resolve("@napi-rs/keyring");
  // Loading the real module first creates the cache entry whose `exports` are replaced and later
  // restored.
  const original = require(path);
  const provide = (exports: unknown) => Object.assign(require.cache[path]!, { exports });
  class Entry {
    getPassword = () => ask("read");
    setPassword = () => ask("write");
  }
  provide({ Entry });
  afterTest(() => provide(original));
}

/**
 * The code decides the path: a read that fails with the default one is thrown on, one with
 * "PlatformFailure" leads to the file.
 */
function refusal(message: string, code = "NoStorageAccess"): never {
  throw Object.assign(new Error(`Couldn't access platform storage: ${message}`), { code });
}

it.each([
  ["no secret service", () => refusal("no provider", "PlatformFailure")],
  [
    "a secret service without a keyring",
    (method: string) => (method === "read" ? null : refusal("Secret Service: no result found")),
  ],
])("keeps the key in a private file on a Linux desktop with %s", (_, ask) => {
  installKeyStore(ask);
  const info = { name: "Gravomi", platform: "linux", userDataDir: tempDir() } as AppInfo;
  // Each call makes a new store, as a restart would, so the second must find the first one's key
  // in the file.
  const start = () => new KeyedSecretStore(() => systemKeyPlace(info));

  const encrypted = start().encrypt("sk-123");

  expect(start().decrypt(encrypted)).toBe("sk-123");
});

it("makes no file for a user who leaves the keyring locked", () => {
  installKeyStore((method) =>
    method === "read" ? null : refusal("Secret Service: unlock prompt was dismissed"),
  );
  const info = { name: "Gravomi", platform: "linux", userDataDir: tempDir() } as AppInfo;

  expect(() => new KeyedSecretStore(() => systemKeyPlace(info)).encrypt("sk-123")).toThrow("dismissed");
  expect(systemKeyPlace(info).read()).toBeNull();
});
