/*
 * Pins down how thrown values of many shapes become a code and a message, and when a failure stays
 * out of the log. Trouble with the disk gets a Chinese cause in place of the system's text, which
 * goes to the logger set beforehand. That logger is shared state of the module, so each such case
 * installs its own mock first.
 */
import { describe, expect, it, vi } from "vitest";
import {
  APP_ERROR_CODES,
  AppError,
  errorCode,
  errorMessage,
  logSystemTextsWith,
  shouldSilenceIpcLog,
} from "./errors";

describe("errors", () => {
  it("registers each code once, at its sorted place", () => {
    // The set drops repeats and `sort()` compares code units, so a repeated or misplaced code
    // fails here.
    expect(APP_ERROR_CODES).toEqual([...new Set(APP_ERROR_CODES)].sort());
  });

  // Only a string counts as a code: the DOMException carries the number 20 and so falls back to
  // "E_UNKNOWN".
  it.each([
    ["an AppError", new AppError("E_PARAM", "参数无效"), "E_PARAM", "参数无效"],
    ["a system error", Object.assign(new Error("no file"), { code: "ENOENT" }), "ENOENT", "no file"],
    ["a plain error", new Error("出错了"), "E_UNKNOWN", "出错了"],
    ["an error with a numeric code", new DOMException("aborted", "AbortError"), "E_UNKNOWN", "aborted"],
    ["the error of a reply", { code: "E_STATE", message: "状态不对" }, "E_STATE", "状态不对"],
    ["a text", "出错了", "E_UNKNOWN", "出错了"],
    ["null", null, "E_UNKNOWN", "null"],
  ])("reads code and message of %s", (_name, error, code, message) => {
    expect([errorCode(error), errorMessage(error)]).toEqual([code, message]);
  });

  // Signs are tested on code and message joined by a space, and the first match wins.
  // "SQLITE_IOERR_SHMSIZE" therefore has to meet the full-disk sign before the general one for
  // "SQLITE_IOERR".
  it.each([
    ["磁盘空间不足", { code: "ENOSPC", message: "ENOSPC: no space left on device, write" }],
    ["磁盘空间不足", { code: "SQLITE_FULL", message: "database or disk is full" }],
    ["磁盘空间不足", { code: "SQLITE_IOERR_SHMSIZE", message: "disk I/O error" }],
    ["磁盘读写出错，可能空间不足或连接不稳", { code: "SQLITE_IOERR_WRITE", message: "disk I/O error" }],
    ["磁盘是只读的", { code: "SQLITE_READONLY", message: "attempt to write a readonly database" }],
    ["磁盘空间不足", { message: "a.png: write error\nsystem error: No space left on device" }],
    [
      "文件不存在，可能已被改名、移动或删除",
      { code: "ENOENT", message: "ENOENT: no such file or directory" },
    ],
    [
      "文件正被其他程序占用，请关闭那个程序后重试",
      { code: "EBUSY", message: "EBUSY: resource busy or locked" },
    ],
    ["文件名太长，请改短后重试", { code: "ENAMETOOLONG", message: "ENAMETOOLONG: name too long, rename" }],
    ["没有访问权限", { code: "EACCES", message: "EACCES: permission denied" }],
    [
      "文件不存在，可能已被改名、移动或删除",
      { message: "a.png: unable to open for read\nsystem error: No such file or directory" },
    ],
    ["文件打不开，可能已被移动、删除或占用", { message: "a.png: unable to open for read\nsystem error: ?" }],
  ])("says %s, once, and leaves the system's text to the log", (cause, error) => {
    const log = vi.fn();
    logSystemTextsWith(log);

    const message = errorMessage(error);

    expect([message, log.mock.calls]).toEqual([cause, [[error.message]]]);
    const wrapped = `写入失败：${message}`;
    // The code may still match a sign, but a message that already names the cause must keep its
    // added context.
    expect(errorMessage({ ...error, message: wrapped })).toBe(wrapped);
  });

  it.each([
    ["a quiet AppError", true, new AppError("E_FS_NOT_FOUND", "丢失", { quietLog: true })],
    ["an ordinary AppError", false, new AppError("E_FS_NOT_FOUND", "丢失")],
    ["another error with the flag", false, Object.assign(new Error("丢失"), { quietLog: true })],
    ["no value", false, undefined],
  ])("keeps %s out of the log: %s", (_name, silenced, error) => {
    expect(shouldSilenceIpcLog(error)).toBe(silenced);
  });
});
