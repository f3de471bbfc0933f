import { existsSync } from "node:fs";
import { mkdir, readlink, rm, writeFile } from "node:fs/promises";
import { hostname } from "node:os";
import { dirname, join } from "node:path";

/** No flag turns these offers off; the one to save passwords would keep API keys in the profile. */
const PREFERENCES = {
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  browser: { enable_spellchecking: false },
};

/** Gives a new profile its first preferences; from then on the file is the browser's. */
export async function prepareProfile(profileDir: string): Promise<void> {
  await removeForeignLock(profileDir);
  const path = join(profileDir, "Default", "Preferences");
  if (existsSync(path)) return;
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, JSON.stringify(PREFERENCES));
}

/**
 * On Linux and macOS the browser refuses a profile whose lock names another computer, as after a move or a new
 * host name. Our own lock on the data folder says that nobody else uses it.
 */
async function removeForeignLock(profileDir: string): Promise<void> {
  const path = join(profileDir, "SingletonLock");
  const holder = await readlink(path).catch(() => null);
  if (holder !== null && !holder.startsWith(`${hostname()}-`)) await rm(path);
}
