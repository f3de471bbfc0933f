/*
 * Checks both logging channels: errors that a page reports by plain message, and the export of the
 * log to a file by request. The log is read back through the test kit, the export from disk.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { logEntries, logText } from "@kit/log";
import { request, testShell } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { logWarn } from "@main/services/logger";
import { beforeEach, expect, it } from "vitest";
import { registerLoggerIpc } from "./logger-ipc";

beforeEach(registerLoggerIpc);

it("logs a page's error, however odd its report", () => {
  testShell().bridge.deliver("log:client-error", { message: "页面出错", stack: "at App" });
  // `null` has no fields to read, yet it must end as an entry with the text "null" and no stack.
  testShell().bridge.deliver("log:client-error", null);

  expect(logEntries()).toEqual([
    { source: "RENDERER", level: "ERROR", message: "页面出错", stack: "at App" },
    { source: "RENDERER", level: "ERROR", message: "null", stack: "" },
  ]);
});

it("appends each export, under its header, to what the target holds", async () => {
  const targetPath = join(tempDir(), "logs.txt");

  expect(await request("log:export", { targetPath })).toEqual({ path: targetPath });
  logWarn("MAIN", "[test] 警告");
  await request("log:export", { targetPath });

  const header =
    /Gravomi 错误日志导出\n导出时间: \d{4}-\d\d-\d\d \d\d:\d\d:\d\d\n主机名: .*\n平台: .+\n应用版本: 1\.0\.0\n.+\n.+\n={40}\n\n/;
  // Splitting at the header leaves the empty text before the first one, then the body of each
  // export: the notice of an empty log, then the log with the warning.
  expect(readFileSync(targetPath, "utf8").split(header)).toEqual(["", "（无错误日志记录）\n", logText()]);
});

it("fails the request when the export cannot be written", async () => {
  const targetPath = join(tempDir(), "missing", "logs.txt");

  await expect(request("log:export", { targetPath })).rejects.toMatchObject({ code: "ENOENT" });
});
