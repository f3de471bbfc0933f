/** How each desktop's own program is asked for a dialog. It prints one chosen path on each line. */

import { homedir } from "node:os";
import { join } from "node:path";
import type { DialogOptions, FileFilter, OpenFilesOptions } from "../desktop-shell";
import type { Command } from "./command";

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
  // The variable may hold several names joined by colons, so it is searched, not compared. Unset,
  // it puts zenity first.
  return process.env.XDG_CURRENT_DESKTOP?.includes("KDE") ? [kdialog, zenity] : [zenity, kdialog];
}

const zenity: DialogProgram = {
  cancelCode: 1,
  // zenity joins several paths with "|" unless told otherwise, and a file name may hold that
  // character, so a line break is set instead. A filter named Images with the extension png
  // becomes `--file-filter=Images | *.png *.PNG` on Linux.
  files: ({ filters = [], multiple, ...options }) =>
    zenitySelection(options, [
      ...(multiple ? ["--multiple", "--separator=\n"] : []),
      ...filters.map((filter) => `--file-filter=${filter.name} | ${patterns(filter).join(" ")}`),
    ]),
  folder: (options) => zenitySelection(options, ["--directory"]),
  // Without `--no-markup` zenity reads the text as Pango markup, and a "<" or "&" in a message
  // would spoil it.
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
  // The start folder and the filter text are positional arguments of `--getopenfilename` and have
  // to follow it in this order. Without `--separate-output` several paths would share one line.
  // Two filters give `Images (*.png *.PNG)|Text (*.txt *.TXT)`.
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

/**
 * Has no `cancelCode`, because `macDialog` turns a cancel into empty output and a normal end.
 */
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

/**
 * The dialog yields one path or a list, and `[].concat` makes a list of either. Errors other than
 * the cancel are thrown again, so that osascript ends with a failure code. `method` becomes part
 * of the script's text and must stay a fixed name; an undefined `defaultPath` vanishes in the
 * JSON, which skips the first line.
 */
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

/**
 * The values travel as one JSON argument after the script, which osascript hands to `run`, so a
 * quote in a title can't end up in the code. What `body` returns is printed as the output.
 */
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

/**
 * Differs from 1, the code with which PowerShell ends after an uncaught error, so a cancel can be
 * told from a script that failed. It stands above `windowsForms`, which reads it while the module
 * loads.
 */
const WINDOWS_CANCEL_CODE = 2;

const windowsForms: DialogProgram = {
  cancelCode: WINDOWS_CANCEL_CODE,
  // Windows Forms wants names and patterns in turns: png and jpg under Images give
  // `Images|*.png;*.jpg`, and a further filter follows after another "|".
  files: ({ title, defaultPath = "", filters = [], multiple }) =>
    windowsScript(
      `$dialog = New-Object Windows.Forms.OpenFileDialog -Property @{
         Title = $title; InitialDirectory = $folder; Filter = [string]$env:GRAVOMI_FILTER
         Multiselect = ${multiple ? "$true" : "$false"} }
       if ($dialog.ShowDialog($owner) -ne 'OK') { exit ${WINDOWS_CANCEL_CODE} }
       [Console]::Write($dialog.FileNames -join [Environment]::NewLine)`,
      {
        GRAVOMI_TITLE: title,
        GRAVOMI_FOLDER: defaultPath,
        GRAVOMI_FILTER: filters.map((filter) => `${filter.name}|${patterns(filter).join(";")}`).join("|"),
      },
    ),
  // An error in the first dialog leads to the tree, but a cancel doesn't: `exit` ends PowerShell
  // at once and is not caught.
  folder: ({ title, defaultPath = "" }) =>
    windowsScript(`try { ${FOLDER_WITH_PATH_BOX} } catch { ${FOLDER_TREE} }`, {
      GRAVOMI_TITLE: title,
      GRAVOMI_FOLDER: defaultPath,
    }),
  error: (title, message) =>
    windowsScript(
      `[void][Windows.Forms.MessageBox]::Show($owner, $env:GRAVOMI_MESSAGE, $title, 'OK', 'Error')`,
      {
        GRAVOMI_TITLE: title,
        GRAVOMI_MESSAGE: message,
      },
    ),
};

/**
 * The current folder dialog is the file dialog with one more option. The .NET that comes with Windows keeps
 * that option to itself, and the other way to it, compiling a class, is what virus scanners look out for.
 */
const FOLDER_WITH_PATH_BOX = `
  $pickFolders = 0x20; $onlyFileSystem = 0x40; $asPath = [uint32]2147844096; $cancelled = 0x800704C7
  $members = [Reflection.BindingFlags]'Instance, Public, NonPublic'
  $dialog = New-Object Windows.Forms.OpenFileDialog -Property @{ Title = $title; InitialDirectory = $folder }
  $dialogType = $dialog.GetType()
  $nativeType = $dialogType.Assembly.GetType('System.Windows.Forms.FileDialogNative+IFileDialog')
  $itemType = $dialogType.Assembly.GetType('System.Windows.Forms.FileDialogNative+IShellItem')
  $native = $dialogType.GetMethod('CreateVistaDialog', $members).Invoke($dialog, $null)
  [void]$dialogType.GetMethod('OnBeforeVistaDialog', $members).Invoke($dialog, @($native))
  [void]$nativeType.GetMethod('SetOptions').Invoke($native, @([uint32]($pickFolders -bor $onlyFileSystem)))
  if ($nativeType.GetMethod('Show').Invoke($native, @($owner.Handle)) -eq $cancelled) { exit ${WINDOWS_CANCEL_CODE} }
  $item = @($null)
  [void]$nativeType.GetMethod('GetResult').Invoke($native, $item)
  $name = @($asPath, $null)
  [void]$itemType.GetMethod('GetDisplayName').Invoke($item[0], $name)
  [Console]::Write([string]$name[1])`;

const FOLDER_TREE = `
  $dialog = New-Object Windows.Forms.FolderBrowserDialog -Property @{
    Description = $title; SelectedPath = $folder; ShowNewFolderButton = $true }
  if ($dialog.ShowDialog($owner) -ne 'OK') { exit ${WINDOWS_CANCEL_CODE} }
  [Console]::Write($dialog.SelectedPath)`;

/**
 * The script is fixed and readable, since virus scanners block encoded ones. Its values arrive in environment
 * variables, where nothing in them can run. Without a topmost owner a dialog would open behind the window.
 */
function windowsScript(body: string, env: Record<string, string>): Command {
  // 'Stop' turns errors that PowerShell would only report into ones that end the script or reach a
  // `catch`. UTF-8 has to be set before `body` writes, since `runCommand` decodes the output as
  // UTF-8 and a path such as 设计 could arrive garbled. `body` comes last because it uses `$owner`,
  // `$title` and `$folder`.
  const script = `$ErrorActionPreference = 'Stop'
    [Console]::OutputEncoding = New-Object Text.UTF8Encoding $false
    Add-Type -AssemblyName System.Windows.Forms
    [Windows.Forms.Application]::EnableVisualStyles()
    $owner = New-Object Windows.Forms.Form -Property @{ TopMost = $true }
    $title = [string]$env:GRAVOMI_TITLE; $folder = [string]$env:GRAVOMI_FOLDER
    ${body}`;
  // Windows Forms file dialogs need the single-threaded apartment of `-STA`. `-NoProfile` keeps a
  // user's profile script from printing into the output, and `-Command` must be last because it
  // takes all that follows as script.
  const args = ["-NoProfile", "-STA", "-WindowStyle", "Hidden", "-Command", script];
  return { program: "powershell.exe", args, env, showsWindow: true };
}

/** Without the final slash the dialog opens the folder's parent. */
function startFolder({ defaultPath }: DialogOptions): string {
  // An empty `defaultPath` also means the home folder. `join` keeps to one slash: `/a` and `/a/`
  // both give `/a/`.
  return join(defaultPath || homedir(), "/");
}

/** Linux matches patterns by case, and cameras write ".JPG". */
function patterns({ extensions }: FileFilter): string[] {
  const spellings =
    process.platform === "linux" ? extensions.flatMap((name) => [name, name.toUpperCase()]) : extensions;
  return spellings.map((extension) => `*.${extension}`);
}
