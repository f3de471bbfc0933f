/*
 * Checks what reaches the log file and in which form, how a full file is cut, and that a deleted
 * or unwritable file does not stop the caller.
 */
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { logText } from "@kit/log";
import { expect, it } from "vitest";
import { logError, logInfo, logWarn } from "./log";
import { KEEP_TAIL_BYTES, logFile, MAX_LOG_BYTES } from "./log-file";

const withoutTimes = (text: string) => text.replace(/\d{4}-\d\d-\d\d \d\d:\d\d:\d\d/g, "TIME");

it("writes errors and warnings to the file, and no information", () => {
  logError("MAIN", "失败", "at one\nat two");
  logInfo("MAIN", "进度");
  logWarn("RENDERER", "警告");

  expect(withoutTimes(logText())).toBe(
    "\n=== TIME [MAIN] [ERROR] ===\n失败\nat one\nat two\n\n=== TIME [RENDERER] [WARN] ===\n警告\n",
  );
});

it("cuts a file that earlier runs have filled to its tail", () => {
  const tail = "t".repeat(KEEP_TAIL_BYTES);
  mkdirSync(dirname(logFile().path));
  // Ten bytes below the maximum: the first warning overflows it and leaves just the run of t, the
  // second fits and must not cut again.
  writeFileSync(logFile().path, tail.padStart(MAX_LOG_BYTES - 10, "h"));

  logWarn("MAIN", "一");
  logWarn("MAIN", "二");

  expect(withoutTimes(logText()).replace(tail, "TAIL")).toBe(
    "TAIL\n=== TIME [MAIN] [WARN] ===\n一\n\n=== TIME [MAIN] [WARN] ===\n二\n",
  );
});

it("goes on logging after the user has deleted a nearly full log", () => {
  // With its 44 bytes of header and line breaks this entry ends 6 bytes below the maximum, so the
  // next one sets off a cut of a file that is gone.
  logWarn("MAIN", "x".repeat(MAX_LOG_BYTES - 50));
  rmSync(dirname(logFile().path), { recursive: true });

  logWarn("MAIN", "之后");

  expect(withoutTimes(logText())).toBe("\n=== TIME [MAIN] [WARN] ===\n之后\n");
});

it("does not break its caller when the file cannot be written", () => {
  // This makes mkdirSync throw inside append, and writeEntry swallows the error.
  writeFileSync(dirname(logFile().path), "a file in the folder's place");

  expect(() => logError("MAIN", "失败")).not.toThrow();
});
