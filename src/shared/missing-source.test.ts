/*
 * Covers the once-per-folder notice and the test for a missing file.
 */
import { expect, it } from "vitest";
import { AppError } from "./errors";
import { isMissingSourceError, takeMissingSourceNotice } from "./missing-source";

it.each([
  ["/designs/dogs/a.png", "/designs/dogs"],
  ["C:\\designs\\a.png", "C:\\designs"],
  ["C:\\designs/dogs\\a.png", "C:\\designs/dogs"],
  ["/a.png", ""],
  ["a.png", "."],
])("reports %j once for its folder %j", (path, folder) => {
  // The parent folder is already seen, yet "/designs/dogs" must still be reported: folders match
  // exactly, not by prefix.
  const seen = new Set(["/designs"]);

  expect(takeMissingSourceNotice(seen, path)).toBe(
    `源图片文件已丢失或已被移动：a.png（目录 ${folder}；同目录后续缺失不再逐条记录）`,
  );
  expect(takeMissingSourceNotice(seen, path.replace("a.png", "b.png"))).toBeNull();
});

// Only the `code` decides: a plain object carrying it counts, while an `Error` with the same text
// as its message does not.
it.each([
  [new AppError("E_FS_NOT_FOUND", "丢失"), true],
  [{ code: "E_FS_NOT_FOUND" }, true],
  [new AppError("E_FS_LOCKED", "被占用"), false],
  [new Error("E_FS_NOT_FOUND"), false],
  [undefined, false],
])("takes %s for a missing source: %s", (error, missing) => {
  expect(isMissingSourceError(error)).toBe(missing);
});
