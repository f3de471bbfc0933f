import type { AppSettings, SettingsPatch, TaskInfo, TaskRunRecord } from "@shared/types";
import type { DownloadedModel, DownloadKind, Nothing } from "./results";

export interface AppChannels {
  "settings:get": { args: []; result: AppSettings };
  "settings:set": { args: [SettingsPatch]; result: AppSettings };

  /** An export that cannot be written fails as a request; the handler never answers with `error`. */
  "log:export": { args: [{ targetPath: string }]; result: { path: string } | { error: string } };

  /** Only for links that `isAllowedExternalUrl` admits. */
  "app:open-external": { args: [{ url: string }]; result: Nothing };
  /** Opens a folder in the file manager. */
  "app:open-path": { args: [{ path: string }]; result: Nothing };

  /** The model downloads under way, whichever page began them. */
  "downloads:running": { args: []; result: DownloadKind[] };
  /** Answers when the download has ended, as the request that began it does; null when there is none. */
  "downloads:wait": { args: [{ kind: DownloadKind }]; result: DownloadedModel | null };

  /** `openOn` names another computer that has the folder open. Until the user insists, nothing is written. */
  "library:status": {
    args: [];
    result: { configured: boolean; exists: boolean; root: string; openOn?: string };
  };
  "library:open-anyway": { args: []; result: Nothing };

  /** How many designs the library has, and how many of them lie in this folder. */
  "library:count-designs": { args: [{ root: string }]; result: { archived: number; found: number } };

  "updater:check": {
    args: [];
    result: {
      hasUpdate: boolean;
      version?: string;
      releaseNotes?: string;
      downloadUrl?: string;
      fileName?: string;
      error?: string;
    };
  };
  /** Opens the installer's link in the default browser. */
  "updater:open-download": { args: [{ url: string }]; result: Nothing };

  "dialog:pick-folder": { args: [{ title: string; defaultPath?: string }]; result: string | null };
  "dialog:pick-image": { args: [{ title: string }]; result: string | null };
  /** Absolute paths; none when cancelled. */
  "dialog:pick-images": { args: [{ title: string; defaultPath?: string }]; result: string[] };
  "dialog:pick-file": {
    args: [{ title: string; extensions?: string[]; defaultPath?: string }];
    result: string | null;
  };

  /** A WebP preview of any image file, as a data URI. */
  "fs:read-data-uri": { args: [{ path: string; maxEdge?: number }]; result: string };
  /** The names of the files that an export under these names would replace. It spares its own inputs. */
  "fs:list-replaced": {
    args: [{ outputDir: string; names: string[]; inputPaths: string[] }];
    result: string[];
  };
  /** Copies a store's or category's cover into the library and answers its library-relative path. */
  "fs:cover-copy": { args: [{ srcPath: string; kind: "store" | "category"; id: number }]; result: string };

  /** A result can have megabytes. Those of `collectedIds`, which the caller has had, are left out. */
  "tasks:list": { args: [query?: { collectedIds: string[] }]; result: TaskInfo[] };
  "tasks:cancel": { args: [{ taskId: string }]; result: Nothing };
  /** Newest first. */
  "tasks:history": { args: [{ limit?: number }]; result: TaskRunRecord[] };
  /** Only the runs that this start found interrupted, not older ones. */
  "tasks:startup-interrupted": { args: []; result: TaskRunRecord[] };

  /** Whether the trust guide is due. */
  "first-run:should-show-guide": { args: []; result: boolean };
  "first-run:mark-shown": { args: []; result: Nothing };
  "first-run:onboarding-status": { args: []; result: { completed: boolean; intent?: OnboardingIntent } };
  "first-run:complete-onboarding": { args: [{ intent?: OnboardingIntent }]; result: Nothing };
}

/** The main use that the user chose during onboarding. */
export type OnboardingIntent = "cleanup" | "edit" | "archive";
