/*
 * Checks what the opener passes to the system's programs and how it reports their failures, with
 * small scripts in the place of the real programs. The Windows opener is chosen by argument, so
 * its command lines can be tested on Linux.
 */
import { installPrograms } from "@kit/programs";
import { describe, expect, it } from "vitest";
import { systemOpener } from "./opener";

describe.runIf(process.platform === "linux")("opening things on Windows", () => {
  const opener = systemOpener("win32");

  it.each([
    ["openFolder", "D:/我的 图库/a,b", '"D:\\我的 图库\\a,b"'],
    ["revealFile", "D:\\图库\\a=b.png", '/select,"D:\\图库\\a=b.png"'],
    ["openLink", "https://example.com/?a=1&b=2", '"https://example.com/?a=1&b=2"'],
    ["openLink", 'https://a",calc.exe,"b/",calc.exe', '"https://a%22,calc.exe,%22b/%22,calc.exe"'],
  ] as const)("%s hands Explorer %s as one quoted argument", async (method, target, argument) => {
    // The script exits with 1, and the call must still succeed.
    const argumentsOf = installPrograms({ "explorer.exe": "exit 1" });

    await opener[method](target);

    // The opener waits only until the program has started, so its arguments may be recorded after
    // the call returns.
    await expect.poll(() => argumentsOf("explorer.exe"), { timeout: 20_000 }).toEqual([argument]);
  });

  it("fails for a path that would end the quotes, and when Explorer can't be started", async () => {
    installPrograms({});

    // The quote is refused before anything is spawned, hence this message and not ENOENT.
    await expect(opener.revealFile('D:\\a",calc.exe')).rejects.toThrow("路径无效");
    await expect(opener.openFolder("D:\\图库")).rejects.toThrow("ENOENT");
  });
});

// A file is revealed by opening its parent, so the message for /图库/a.png names /图库.
it.runIf(process.platform === "linux").each([
  ["no program for it", { "xdg-open": "echo 'xdg-open: 882: lynx: not found' >&2; exit 3" }],
  ["no xdg-open", {}],
])("names the folder that Linux has %s to open with", async (_, programs) => {
  installPrograms(programs);

  await expect(systemOpener("linux").revealFile("/图库/a.png")).rejects.toThrow(
    /^系统里没有能打开它的程序，请手动打开 \/图库$/,
  );
});
