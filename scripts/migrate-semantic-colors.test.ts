/*
 * Runs the colour migration three times on one folder, dry, for real and again, where the page
 * holds the keys of `CLASSES` as lines and must end up with the values.
 */
import { runScript } from "@kit/script";
import { tempDir } from "@kit/temp";
import { readTree, writeTree } from "@kit/tree";
import { expect, it } from "vitest";

/**
 * A dark background trades its own opacity for the tint's, /60 for /10, while texts and borders
 * keep theirs.
 */
const CLASSES = {
  "bg-red-600 hover:bg-red-500": "bg-danger hover:opacity-90",
  "text-amber-900/80 border-yellow-700/60": "text-warning/80 border-warning/60",
  "hover:bg-amber-900/60": "hover:bg-warning/10",
  "hover:border-teal-700/60 bg-teal-900/20": "hover:border-accent bg-accent-soft",
  "bg-blue-600 hover:bg-blue-500": "bg-accent hover:bg-accent-hover",
  "bg-blue-600/30 ring-blue-600/50": "bg-accent-soft ring-accent/50",
  "text-blue-200 hover:text-blue-200": "text-accent hover:text-white",
};

it("gives colours their meanings, once, and with --dry only says so", async () => {
  // The script passes over this file, so its fixed red must survive.
  const icons = { "src/renderer/components/icons.tsx": "text-red-600" };
  const sources = { ...icons, "src/renderer/page.tsx": Object.keys(CLASSES).join("\n") };
  const cwd = writeTree(tempDir(), sources);
  const migrate = async (...args: string[]) =>
    (await runScript("migrate-semantic-colors", { cwd, args })).stdout;

  expect([await migrate("--dry"), readTree(cwd)]).toEqual([
    expect.stringContaining("共 1 个文件待改"),
    sources,
  ]);

  await migrate();
  expect(readTree(cwd)).toEqual({ ...icons, "src/renderer/page.tsx": Object.values(CLASSES).join("\n") });
  // No replacement may match a rule again, or a second run would change the page once more.
  expect(await migrate()).toBe("\n完成：0 个文件已更新\n");
});
