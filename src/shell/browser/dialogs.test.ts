/*
 * Puts small shell scripts in the place of the system's dialog programs, then checks both what the
 * dialogs return and which arguments the programs were given. A page that answers every call with
 * one fixed path reveals when the browser's chooser was used instead. The Windows cases run on
 * Linux too, with only the reported platform changed.
 */
import { readFileSync } from "node:fs";
import { afterTest } from "@kit/cleanup";
import { installPrograms } from "@kit/programs";
import { tempDir } from "@kit/temp";
import { describe, expect, it, vi } from "vitest";
import type { PageSession } from "../prepare-page";
import { nativeDialogs } from "./dialogs";

const pageWithChooser = {
  send: async () => ({ result: { value: ["/from the browser"] } }),
} as unknown as PageSession;

/**
 * `dialogs` is created before this is called, so the tests count on the platform being read when a
 * dialog opens, not earlier.
 */
function pretendWindows() {
  const platform = vi.spyOn(process, "platform", "get").mockReturnValue("win32");
  afterTest(() => platform.mockRestore());
}

describe.runIf(process.platform === "linux")("the desktop's dialogs", () => {
  const dialogs = nativeDialogs(() => pageWithChooser);

  it.each(["zenity", "kdialog"])(
    "hands %s its texts untouched and reads one path from each line",
    async (name) => {
      // The space and the "|" are what kdialog and zenity put between paths by default, so these
      // names survive only if lines alone are split.
      const argumentsOf = installPrograms({ [name]: `printf '/设计/a b.png\\n/c|d.png\\n'` });
      const [title, defaultPath] = [`"; $(reboot) '`, tempDir()];

      expect(await dialogs.openFiles({ title, defaultPath, multiple: true })).toEqual([
        "/设计/a b.png",
        "/c|d.png",
      ]);
      expect(argumentsOf(name)).toContain(`--title=${title}`);
      // Joined because zenity gets the folder inside `--filename=`, kdialog as an argument of its
      // own.
      expect(argumentsOf(name).join(" ")).toContain(`${defaultPath}/`);
    },
  );

  // The same code can mean different things: 1 is a cancel for zenity but a failure for
  // PowerShell, whose cancel is 2. A killed program has no exit code at all, and that counts as a
  // failure, not as a cancel.
  it.each([
    ["cancelled", "zenity", "exit 1", null],
    ["broken", "zenity", "exit 255", "/from the browser"],
    ["missing", "another program", "", "/from the browser"],
    ["cancelled", "powershell.exe", "exit 2", null],
    ["refused", "powershell.exe", "exit 1", "/from the browser"],
    ["killed", "powershell.exe", "kill -9 $$", "/from the browser"],
  ])("asks the browser unless the dialog was shown: %s %s", async (_, name, script, folder) => {
    installPrograms({ [name]: script });
    if (name.endsWith(".exe")) pretendWindows();

    expect(await dialogs.openFolder({ title: "选择" })).toBe(folder);
  });

  it("shows one dialog at a time", async () => {
    installPrograms({ zenity: `sleep 0.2; echo /设计` });
    const press = () => dialogs.openFolder({ title: "选择" });

    // Either may come first: both look for their start folder before they ask.
    expect(new Set(await Promise.all([press(), press()]))).toEqual(new Set(["/设计", null]));
    // A third press after both have ended shows that the turn is given back.
    expect(await press()).toBe("/设计");
  });

  it("gives PowerShell a readable script that holds no outside text", async () => {
    // Printing the two variables proves that the values arrived through the environment, while the
    // command line must hold neither.
    const argumentsOf = installPrograms({ "powershell.exe": `printf %s "$GRAVOMI_FOLDER/$GRAVOMI_TITLE"` });
    pretendWindows();
    const [title, defaultPath] = ["'; Restart-Computer; '", tempDir()];

    expect(await dialogs.openFolder({ title, defaultPath })).toBe(`${defaultPath}/${title}`);
    const commandLine = argumentsOf("powershell.exe").join(" ");
    expect(commandLine).toContain("-Command $ErrorActionPreference");
    for (const text of [title, defaultPath]) expect(commandLine).not.toContain(text);
  });

  it("tells of a failed start in Notepad when PowerShell is blocked", async () => {
    const argumentsOf = installPrograms({ "powershell.exe": "exit 1", "notepad.exe": "" });
    vi.stubEnv("TMPDIR", tempDir());
    pretendWindows();

    await dialogs.showError("启动失败", "数据库已损坏");

    expect(readFileSync(argumentsOf("notepad.exe")[0]!, "utf8")).toContain("数据库已损坏");
  });
});
