import { spawn } from "node:child_process";
import { once } from "node:events";
import { stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import type { DialogOptions, Dialogs } from "../desktop-shell";
import { chooseInPage, type PageSession } from "../prepare-page";
import type { ChooserOptions } from "../protocol";
import { type Command, runCommand } from "./command";
import { type DialogProgram, dialogPrograms } from "./dialog-programs";

/** The desktop's own dialogs; where it shows none, the browser's file chooser. */
export function nativeDialogs(currentPage: () => PageSession | undefined): Dialogs {
  async function chooseInBrowser(options: ChooserOptions): Promise<string[]> {
    const page = currentPage();
    if (!page) throw new Error("无法打开系统对话框");
    const paths = await chooseInPage(page, options);
    if (!paths) throw new Error("系统对话框不可用，无法选择空文件夹：请先在其中放入任意一个文件，再重新选择");
    return paths;
  }

  let isChoosing = false;
  /** One dialog at a time: it takes a second or two to appear, and by then its button was pressed again. */
  async function chooseOnDesktop(commandOf: (program: DialogProgram) => Command): Promise<string[] | null> {
    if (isChoosing) return [];
    isChoosing = true;
    try {
      return await askDesktop(commandOf);
    } finally {
      isChoosing = false;
    }
  }

  return {
    async openFiles(given) {
      const options = await withExistingFolder(given);
      const extensions = options.filters?.flatMap((filter) => filter.extensions);
      const paths = await chooseOnDesktop((program) => program.files(options));
      return paths ?? chooseInBrowser({ multiple: options.multiple, extensions });
    },

    async openFolder(given) {
      const options = await withExistingFolder(given);
      const paths = await chooseOnDesktop((program) => program.folder(options));
      const [folder] = paths ?? (await chooseInBrowser({ folder: true }));
      return folder ? resolve(folder) : null;
    },

    async showError(title, message) {
      // The terminal gets it too: there may be no desktop to show a box on.
      console.error(`${title}: ${message}`);
      const answer = await askDesktop((program) => program.error(title, message));
      if (!answer && process.platform === "win32") await showInNotepad(title, message).catch(() => {});
    },
  };
}

/** A remembered start folder may be gone, and macOS then refuses the whole dialog. */
async function withExistingFolder<Options extends DialogOptions>(options: Options): Promise<Options> {
  const found = await stat(options.defaultPath ?? "").catch(() => null);
  return found?.isDirectory() ? options : { ...options, defaultPath: undefined };
}

/** The lines that the first working program printed; null when each is missing, blocked or broken. */
async function askDesktop(commandOf: (program: DialogProgram) => Command): Promise<string[] | null> {
  for (const program of dialogPrograms()) {
    const outcome = await runCommand(commandOf(program)).catch(() => null);
    if (outcome?.code === 0) return outcome.output.split(/\r?\n/).filter(Boolean);
    if (outcome && outcome.code === program.cancelCode) return [];
  }
  return null;
}

/** A start that fails has no window to say so in, and an installed program has no terminal. */
async function showInNotepad(title: string, message: string): Promise<void> {
  const path = join(tmpdir(), "gravomi-error.txt");
  await writeFile(path, `\uFEFFGravomi ${title}\r\n\r\n${message}\r\n`);
  await once(spawn("notepad.exe", [path], { stdio: "ignore" }), "exit");
}
