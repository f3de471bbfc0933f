/*
 * Connects the channels for settings, library status, first run, model downloads, dialogs,
 * previews and tasks to the functions that do the work. Most handlers only unpack the request and
 * pass it on; what they return or throw becomes the reply. A few do more here: they refuse on a
 * partner's copy before work begins, send progress to the pages as events, or keep state between
 * requests.
 */
import { ipcEvents, ipcHandle } from "@main/ipc";
import { listReplaced } from "@main/modules/batch";
import { coverService } from "@main/modules/gallery";
import { getServerStatus } from "@main/server-host";
import { capabilityStatus } from "@main/services/capabilities";
import { assertNotPartner } from "@main/services/connection-state";
import { embeddingService } from "@main/services/embedding";
import {
  completeOnboarding,
  getOnboardingIntent,
  isOnboardingCompleted,
  markUnsignedGuideShown,
  shouldShowUnsignedGuide,
} from "@main/services/first-run";
import { countDesignsAt, openLibraryAnyway } from "@main/services/library";
import { endOfDownload, runningDownloads } from "@main/services/model-download";
import { settingsService } from "@main/services/settings";
import { taskManager } from "@main/services/task";
import { shell } from "@shell/index";
import { pickFile, pickImage, pickImages, pickModelFile } from "./dialogs";
import { openExternalLink, openFolder } from "./open";
import { renderPreviewDataUri } from "./preview";
import { applyCredentials, changeSettings, libraryStatus } from "./settings";

/** The channels that belong to no feature module. */
export function registerCommonIpc(): void {
  ipcHandle("settings:get", () => settingsService.getAll());
  ipcHandle("settings:set", changeSettings);
  // A hook, not a channel: it runs when stored keys can be read again. `applyCredentials` then
  // reloads the services that use cloud keys and announces the settings, which the pages may have
  // read without them.
  settingsService.onSecretsBack = applyCredentials;
  ipcHandle("library:status", libraryStatus);
  ipcHandle("library:count-designs", ({ root }) => countDesignsAt(root));
  ipcHandle("library:open-anyway", openLibraryAnyway);
  ipcHandle("server:status", getServerStatus);

  ipcHandle("app:open-external", ({ url }) => openExternalLink(url));
  ipcHandle("app:open-path", ({ path }) => openFolder(path));

  ipcHandle("first-run:should-show-guide", shouldShowUnsignedGuide);
  ipcHandle("first-run:mark-shown", markUnsignedGuideShown);
  ipcHandle("first-run:onboarding-status", () => ({
    completed: isOnboardingCompleted(),
    intent: getOnboardingIntent(),
  }));
  ipcHandle("first-run:complete-onboarding", ({ intent }) => completeOnboarding(intent));

  ipcHandle("capabilities:status", capabilityStatus);
  // The check comes first, so a refusal leaves no download begun. Progress goes out as events
  // while the request stays open; the reply itself comes at the end.
  ipcHandle("embedding:download-model", ({ url }) => {
    assertNotPartner();
    return embeddingService.downloadModel(url, (done, total) =>
      ipcEvents.emit("embedding:download-progress", { done, total }),
    );
  });
  ipcHandle("downloads:running", runningDownloads);
  // For a page that was reloaded and lost its open request. It gets null when no download of that
  // kind runs.
  ipcHandle("downloads:wait", ({ kind }) => endOfDownload(kind));
  ipcHandle("embedding:pick-model-file", () => pickModelFile("选择识别组件文件（.onnx）"));

  ipcHandle("dialog:pick-images", pickImages);
  ipcHandle("dialog:pick-folder", (options) => shell.dialogs.openFolder(options));
  ipcHandle("dialog:pick-image", pickImage);
  ipcHandle("dialog:pick-file", pickFile);

  // One set for all preview requests of this registration. A set made inside the handler would be
  // empty each time, and a lost folder with a hundred images would write a hundred warnings.
  const reportedFolders = new Set<string>();
  ipcHandle("fs:read-data-uri", (preview) => renderPreviewDataUri(preview, reportedFolders));
  ipcHandle("fs:list-replaced", listReplaced);
  ipcHandle("fs:cover-copy", ({ srcPath, kind, id }) => {
    // Not `writeToLibrary`: a cover is chosen in a form that may stay open until a task has ended.
    assertNotPartner();
    return coverService.copy(srcPath, kind, id);
  });

  // The query may be left out altogether, hence the `?.`.
  ipcHandle("tasks:list", (query) => taskManager.list(query?.collectedIds));
  ipcHandle("tasks:history", ({ limit }) => taskManager.history(limit));
  ipcHandle("tasks:startup-interrupted", () => taskManager.startupInterrupted());
  ipcHandle("tasks:cancel", ({ taskId }) => taskManager.cancel(taskId));
}
