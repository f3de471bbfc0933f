import { createRequire } from "node:module";
import { errorCode, errorMessage } from "@shared/errors";
import type { AppInfo } from "../desktop-shell";
import { type KeyPlace, keyFile } from "../secret-store";

/** The operating system's key store; on a Linux desktop without a secret service, a private file. */
export function systemKeyPlace({ name, platform, userDataDir }: AppInfo): KeyPlace {
  if (platform !== "linux") return keyStoreEntry(name);

  // A key in the file has encrypted something, so it stays in use when a secret service appears later.
  const file = keyFile(userDataDir);
  if (file.read()) return file;
  try {
    const entry = keyStoreEntry(name);
    entry.read();
    return { read: entry.read, write: (key) => writeWhereverPossible(key, entry, file) };
  } catch (error) {
    // A service that is merely locked may hold the key, and a second key would orphan its secrets.
    if (errorCode(error) === "NoStorageAccess") throw error;
    return file;
  }
}

/** A secret service that has no keyring yet can be read, and finds nothing, but has no room for a key. */
function writeWhereverPossible(key: string, entry: KeyPlace, file: KeyPlace): void {
  try {
    entry.write(key);
  } catch (error) {
    // A refusal of the user's has the same code.
    if (!errorMessage(error).includes("no result found")) throw error;
    file.write(key);
  }
}

function keyStoreEntry(service: string): KeyPlace {
  // Loaded on first use: most starts need no secret.
  const { Entry }: typeof import("@napi-rs/keyring") = createRequire(import.meta.url)("@napi-rs/keyring");
  // Unpinned, Linux would fall back to a store that a restart of the computer empties.
  const entry = new Entry(service, "secret-key", { linux: { store: "secret-service" } });
  return { read: () => entry.getPassword(), write: (key) => entry.setPassword(key) };
}
