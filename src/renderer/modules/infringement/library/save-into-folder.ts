import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { toastSuccess } from "@renderer/stores/toast-store";

/** Asks for a folder. `save` writes into it and answers the text of the toast. */
export function saveIntoFolder(
  dialogTitle: string,
  save: (outputDir: string) => Promise<string>,
): Promise<boolean> {
  return attempt(async () => {
    const outputDir = await invoke("dialog:pick-folder", { title: dialogTitle });
    if (outputDir) toastSuccess(await save(outputDir));
  });
}
