import { ipcHandle } from "@main/ipc";
import { shell } from "@shell/index";
import { checkWithFallback } from "./check";
import { assertSafeDownloadUrl } from "./rules";

/** Nothing is downloaded or installed here: the user fetches the installer in the browser and runs it. */
export function registerUpdaterIpc(): void {
  ipcHandle("updater:check", checkWithFallback);
  ipcHandle("updater:open-download", async ({ url }) => {
    assertSafeDownloadUrl(url);
    await shell.system.openLink(url);
  });
}
