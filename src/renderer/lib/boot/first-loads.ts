import { invoke } from "@renderer/lib/requests/invoke";
import { useCapabilityStore } from "@renderer/stores/capability-store";
import { libraryFolderIsThere, watchOtherComputers } from "@renderer/stores/library-folder-store";
import { useRemoteStore } from "@renderer/stores/remote-store";
import { useSettingsStore } from "@renderer/stores/settings-store";
import { useTaskStore } from "@renderer/stores/task-store";
import { toastError } from "@renderer/stores/toast-store";
import { reportRejection } from "./uncaught-errors";

/** Fills the stores that every page reads and keeps them current. Never fails. */
export async function startFirstLoads(): Promise<void> {
  const settings = useSettingsStore.getState();
  const capabilities = useCapabilityStore.getState();

  // Before the loads: a change during them must not be lost, and a failed one must not leave the page deaf.
  window.api.on("settings:changed", settings.applyRemote);
  window.api.on("capabilities:changed", capabilities.applyRemote);

  await Promise.all([
    settings.load().catch(reportRejection),
    capabilities.load().catch(reportRejection),
    useTaskStore.getState().init(),
    useRemoteStore.getState().init(),
    watchOtherComputers(),
  ]);
  await checkLibraryFolders();
}

async function checkLibraryFolders(): Promise<void> {
  await libraryFolderIsThere();
  const check = await invoke("sync:startup-check").catch(() => null);
  if (!check || check.ok) return;
  const [first, ...others] = check.anomalies;
  // It is said only once, so it stays until it has been read.
  toastError(
    `${first}${others.length > 0 ? ` 等 ${check.anomalies.length} 项` : ""}。` +
      "如果改过文件夹名，请改回原名，或在图库的「实用工具 → 同步盘点」中更新路径",
  );
}
