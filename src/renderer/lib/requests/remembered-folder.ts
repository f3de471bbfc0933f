// The folder of the last export is a convenience, whose failure the user need not hear of.

import type { AppSettings } from "@shared/types";
import { useEffect, useState } from "react";
import { invoke } from "./invoke";

export type FolderSetting = Extract<keyof AppSettings, `last${string}Dir`>;

/** Empty when there is none. */
export function recallFolder(setting: FolderSetting): Promise<string> {
  return invoke("settings:get").then(
    (settings) => settings[setting],
    () => "",
  );
}

export async function rememberFolder(setting: FolderSetting, folder: string): Promise<void> {
  await invoke("settings:set", { [setting]: folder }).catch(() => {});
}

/** A folder field that begins with the remembered folder, unless the user is quicker. */
export function useFolderChoice(setting: FolderSetting) {
  const [folder, setFolder] = useState("");
  useEffect(() => {
    void recallFolder(setting).then((recalled) => setFolder((chosen) => chosen || recalled));
  }, [setting]);
  return [folder, setFolder] as const;
}

let folderOfResults: string | undefined;

/** The next page is likely to go on with what was exported, so its folder dialog opens there. */
export function offerFolder(folder: string): void {
  folderOfResults = folder;
}

export function offeredFolder(): string | undefined {
  return folderOfResults;
}
