import { stat } from "node:fs/promises";
import { resolve } from "node:path";
import type { DialogOptions, Dialogs } from "../desktop-shell";
import { chooseInPage, type PageSession } from "../prepare-page";
import type { ChooserOptions } from "../protocol";
import { type Command, runCommand } from "./command";
import { type DialogProgram, dialogPrograms } from "./dialog-programs";

/** The desktop's own dialogs; where it has no program for them, the browser's file chooser. */
export function nativeDialogs(currentPage: () => PageSession | undefined): Dialogs {
  async function chooseInBrowser(options: ChooserOptions): Promise<string[]> {
    const page = currentPage();
    const paths = page && (await chooseInPage(page, options));
    if (!paths) throw new Error("无法选择空文件夹：请安装 zenity 或 kdialog，或选择一个含有文件的文件夹");
    return paths;
  }

  return {
    async openFiles(given) {
      const options = await withExistingFolder(given);
      const extensions = options.filters?.flatMap((filter) => filter.extensions);
      const paths = await askDesktop((program) => program.files(options));
      return paths ?? chooseInBrowser({ multiple: options.multiple, extensions });
    },

    async openFolder(given) {
      const options = await withExistingFolder(given);
      const paths = await askDesktop((program) => program.folder(options));
      const [folder] = paths ?? (await chooseInBrowser({ folder: true }));
      return folder ? resolve(folder) : null;
    },

    async showError(title, message) {
      // The terminal gets it too: there may be no desktop to show a box on.
      console.error(`${title}: ${message}`);
      await askDesktop((program) => program.error(title, message)).catch(() => {});
    },
  };
}

/** A remembered start folder may be gone, and macOS then refuses the whole dialog. */
async function withExistingFolder<Options extends DialogOptions>(options: Options): Promise<Options> {
  const found = await stat(options.defaultPath ?? "").catch(() => null);
  return found?.isDirectory() ? options : { ...options, defaultPath: undefined };
}

/** The lines that the first installed program printed; null when none is installed. */
async function askDesktop(commandOf: (program: DialogProgram) => Command): Promise<string[] | null> {
  for (const program of dialogPrograms()) {
    const outcome = await runCommand(commandOf(program)).catch((error: NodeJS.ErrnoException) => {
      if (error.code !== "ENOENT") throw error;
    });
    if (!outcome) continue;
    if (outcome.code === program.cancelCode) return [];
    if (outcome.code !== 0) throw new Error(`无法打开系统对话框：${outcome.errorOutput.trim()}`);
    return outcome.output.split(/\r?\n/).filter(Boolean);
  }
  return null;
}
