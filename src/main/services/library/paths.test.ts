/*
 * Pins down which values pass as stored paths, judged by text without touching a disk; both
 * separators count on every platform.
 */
import { expect, it } from "vitest";
import { isSafeLibraryRelPath } from "./paths";

// A run of separators such as "//" splits once, leaving no empty segment.
it.each(["a.jpg", "店A/品类B/图 1.png", "a\\b//c.png", ".hidden.jpg", "..hidden.jpg", "a.jpg "])(
  "takes %j for a safe stored path",
  (path) => {
    expect(isSafeLibraryRelPath(path)).toBe(true);
  },
);

it.each([
  ...["", "   ", "a/", "a\0.jpg"],
  ...["../a.jpg", " ../a.jpg", "a/../../b.jpg", "a\\..", "a/./b.jpg"],
  ...["/etc/passwd", "\\Windows\\system32", "C:\\Users\\a.jpg", "c:/Users/a.jpg"],
  ...[undefined, null, 1, { path: "a.jpg" }],
])("refuses %j as a stored path", (value) => {
  expect(isSafeLibraryRelPath(value)).toBe(false);
});
