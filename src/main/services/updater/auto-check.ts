import { join } from "node:path";
import { ipcEvents } from "@main/ipc";
import { writeFileAtomically } from "@main/lib/files";
import { readStoredFields } from "@main/lib/stored-json";
import { logWarn } from "@main/services/logger";
import { errorMessage } from "@shared/errors";
import { shell } from "@shell/index";
import { checkWithFallback } from "./check";

const AUTO_CHECK_INTERVAL_MS = 6 * 60 * 60 * 1000;
/** Leaves the network and the disk to the window while it opens. */
const AUTO_CHECK_DELAY_MS = 3000;

export function scheduleAutoCheck(): void {
  // A run from the sources reads no feed, and shares the state file with an installed Gravomi.
  if (!shell.info.isPackaged) return;

  if (Date.now() - lastCheckAt() < AUTO_CHECK_INTERVAL_MS) {
    logWarn("MAIN", "[updater] 距上次检查不足 6h，跳过自动检查");
    return;
  }
  setTimeout(() => {
    checkAndAnnounce().catch((error) => logWarn("MAIN", `[updater] 自动检查异常: ${errorMessage(error)}`));
  }, AUTO_CHECK_DELAY_MS);
}

async function checkAndAnnounce(): Promise<void> {
  const { hasUpdate, version = "", releaseNotes, downloadUrl, fileName } = await checkWithFallback();
  // Without the file, the next start merely checks again.
  await writeFileAtomically(statePath(), JSON.stringify({ lastCheckAt: Date.now() })).catch(() => {});
  if (!hasUpdate || !downloadUrl) return;

  const { version: currentVersion, platform } = shell.info;
  ipcEvents.emit("updater:found", {
    hasUpdate,
    version,
    releaseNotes,
    downloadUrl,
    fileName,
    currentVersion,
    platform,
  });
}

function lastCheckAt(): number {
  const stored = readStoredFields(statePath()).lastCheckAt;
  return typeof stored === "number" ? stored : 0;
}

function statePath(): string {
  return join(shell.info.userDataDir, "updater-state.json");
}
