/*
 * Covers two site scripts in different ways. The download list is called directly with a fixed
 * date. The term check runs as a child process in a temporary folder, and its exit status and
 * exact output are compared.
 */
import { spawnSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { STORAGE_BASE } from "../deployment.mjs";
import { listDownloads } from "../scripts/downloads.mjs";

// 0.10.0 would sort before 0.5.1 as text, so versions must be compared by number; the beta counts
// as earlier than 0.5.1.
it.each([
  ["0.5.0", null],
  ["0.5.1-beta", null],
  ["0.5.1", "mac-arm64.dmg"],
  ["0.10.0", "mac-arm64.dmg"],
  ["1.0.0", "mac-arm64.dmg"],
])("links to the installers of %s", (version, arm64) => {
  const start = `${STORAGE_BASE}/Gravomi-${version}-`;
  // 01:00 at +08:00 is still 17:00 UTC on the day before, hence 2026-03-04.
  expect(listDownloads(version, new Date("2026-03-05T01:00:00+08:00"))).toEqual({
    version,
    generatedAt: "2026-03-04",
    mac: { dmg: `${start}mac-x64.dmg`, dmgArm64: arm64 && start + arm64 },
    win: { exe: `${start}win-x64-setup.exe` },
  });
});

it("finds inside words in the manual, except in the window's own texts and in the glossary", () => {
  const cwd = mkdtempSync(join(tmpdir(), "gravomi-site-"));
  onTestFinished(() => rmSync(cwd, { recursive: true }));
  mkdirSync(join(cwd, "manual"));
  writeFileSync(join(cwd, "manual/_glossary.md"), "嵌入");
  writeFileSync(join(cwd, "manual/dedupe.md"), "「多模态向量」和 SQLite\n  工作流是流水线\n");
  // The 82 characters are reported as 70: the term's 2 and 68 more.
  writeFileSync(join(cwd, "index.md"), `向量${"长".repeat(80)}`);

  // resolve uses the test run's own working directory, not the temporary cwd.
  const { status, stdout } = spawnSync(process.execPath, [resolve("scripts/check-terms.mjs")], { cwd });

  expect(status).toBe(1);
  expect(String(stdout)).toBe(`manual/dedupe.md:2 机制名词「工作流」→ 工作流是流水线
manual/dedupe.md:2 机制名词「流水线」→ 工作流是流水线
index.md:1 机制名词「向量」→ 向量${"长".repeat(68)}

共 3 处。改用「识别 / 一句话描述 / 严格程度」等人话；界面原词请放进「」。
`);
});
