/** How each desktop's own program is asked for a dialog. It prints one chosen path on each line. */

import { homedir } from "node:os";
import { join } from "node:path";
import type { DialogOptions, FileFilter, OpenFilesOptions } from "../desktop-shell";
import { type Command, powerShell } from "./command";

export interface DialogProgram {
  files(options: OpenFilesOptions): Command;
  folder(options: DialogOptions): Command;
  error(title: string, message: string): Command;
  /** The exit code of a cancelled dialog, where that is not success without output. */
  cancelCode?: number;
}

/** In order of preference. */
export function dialogPrograms(platform = process.platform): DialogProgram[] {
  if (platform === "darwin") return [osascript];
  if (platform === "win32") return [windowsForms];
  return process.env.XDG_CURRENT_DESKTOP?.includes("KDE") ? [kdialog, zenity] : [zenity, kdialog];
}

const zenity: DialogProgram = {
  cancelCode: 1,
  files: ({ filters = [], multiple, ...options }) =>
    zenitySelection(options, [
      ...(multiple ? ["--multiple", "--separator=\n"] : []),
      ...filters.map((filter) => `--file-filter=${filter.name} | ${patterns(filter).join(" ")}`),
    ]),
  folder: (options) => zenitySelection(options, ["--directory"]),
  error: (title, message) => ({
    program: "zenity",
    args: ["--error", "--no-markup", "--width=420", `--title=${title}`, `--text=${message}`],
  }),
};

function zenitySelection(options: DialogOptions, args: string[]): Command {
  return {
    program: "zenity",
    args: ["--file-selection", `--title=${options.title}`, `--filename=${startFolder(options)}`, ...args],
  };
}

const kdialog: DialogProgram = {
  cancelCode: 1,
  files: ({ filters = [], multiple, ...options }) => ({
    program: "kdialog",
    args: [
      `--title=${options.title}`,
      ...(multiple ? ["--multiple", "--separate-output"] : []),
      "--getopenfilename",
      startFolder(options),
      filters.map((filter) => `${filter.name} (${patterns(filter).join(" ")})`).join("|"),
    ],
  }),
  folder: (options) => ({
    program: "kdialog",
    args: [`--title=${options.title}`, "--getexistingdirectory", startFolder(options)],
  }),
  error: (title, message) => ({ program: "kdialog", args: [`--title=${title}`, `--error=${message}`] }),
};

const osascript: DialogProgram = {
  files: ({ title, defaultPath, filters = [], multiple = false }) =>
    macDialog("chooseFile", title, defaultPath, {
      multipleSelectionsAllowed: multiple,
      ...(filters.length > 0 && { ofType: filters.flatMap((filter) => filter.extensions) }),
    }),
  folder: ({ title, defaultPath }) => macDialog("chooseFolder", title, defaultPath, {}),
  error: (title, message) =>
    macScript(`app.displayAlert(input.title, { message: input.message, as: "critical" });`, {
      title,
      message,
    }),
};

function macDialog(method: string, title: string, defaultPath: string | undefined, options: object): Command {
  const USER_CANCELLED = -128;
  return macScript(
    `if (input.defaultPath) input.options.defaultLocation = Path(input.defaultPath);
     try {
       return [].concat(app.${method}(input.options)).map((path) => path.toString()).join("\\n");
     } catch (error) {
       if (error.errorNumber === ${USER_CANCELLED}) return "";
       throw error;
     }`,
    { defaultPath, options: { withPrompt: title, ...options } },
  );
}

function macScript(body: string, input: object): Command {
  const script = `function run([json]) {
    const input = JSON.parse(json);
    const app = Application.currentApplication();
    app.includeStandardAdditions = true;
    app.activate();
    ${body}
  }`;
  return { program: "osascript", args: ["-l", "JavaScript", "-e", script, JSON.stringify(input)] };
}

const windowsForms: DialogProgram = {
  files: ({ title, defaultPath = "", filters = [], multiple }) =>
    windowsScript(
      `$dialog = New-Object Windows.Forms.OpenFileDialog -Property @{
         Title = "$env:GRAVOMI_TITLE"; InitialDirectory = "$env:GRAVOMI_FOLDER"; Filter = "$env:GRAVOMI_FILTER"
         Multiselect = ${multiple ? "$true" : "$false"} }
       if ($dialog.ShowDialog($owner) -eq 'OK') { [Console]::Write($dialog.FileNames -join "\`n") }`,
      {
        GRAVOMI_TITLE: title,
        GRAVOMI_FOLDER: defaultPath,
        GRAVOMI_FILTER: filters.map((filter) => `${filter.name}|${patterns(filter).join(";")}`).join("|"),
      },
    ),
  folder: ({ title, defaultPath = "" }) =>
    windowsScript(
      `$dialog = New-Object Windows.Forms.FolderBrowserDialog -Property @{
         Description = "$env:GRAVOMI_TITLE"; SelectedPath = "$env:GRAVOMI_FOLDER"; ShowNewFolderButton = $true }
       if ($dialog.ShowDialog($owner) -eq 'OK') { [Console]::Write($dialog.SelectedPath) }`,
      { GRAVOMI_TITLE: title, GRAVOMI_FOLDER: defaultPath },
    ),
  error: (title, message) =>
    windowsScript(
      `[void][Windows.Forms.MessageBox]::Show($owner, $env:GRAVOMI_MESSAGE, $env:GRAVOMI_TITLE, 'OK', 'Error')`,
      { GRAVOMI_TITLE: title, GRAVOMI_MESSAGE: message },
    ),
};

/** Without a topmost owner the dialog would open behind the window. */
function windowsScript(body: string, env: Record<string, string>): Command {
  return powerShell(
    `Add-Type -AssemblyName System.Windows.Forms
     [Windows.Forms.Application]::EnableVisualStyles()
     $owner = New-Object Windows.Forms.Form -Property @{ TopMost = $true }
     ${body}`,
    env,
  );
}

/** Without the final slash the dialog opens the folder's parent. */
function startFolder({ defaultPath }: DialogOptions): string {
  return join(defaultPath || homedir(), "/");
}

/** Linux matches patterns by case, and cameras write ".JPG". */
function patterns({ extensions }: FileFilter): string[] {
  const spellings =
    process.platform === "linux" ? extensions.flatMap((name) => [name, name.toUpperCase()]) : extensions;
  return spellings.map((extension) => `*.${extension}`);
}
