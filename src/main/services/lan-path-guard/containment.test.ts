import { mkdirSync, realpathSync, symlinkSync, writeFileSync } from "node:fs";
import { join, posix, win32 } from "node:path";
import { tempDir } from "@kit/temp";
import { systemError } from "@kit/tree";
import { expect, it, onTestFinished, vi } from "vitest";
import { isPathInside, resolveRealPath } from "./containment";

it.each([
  ["/data/lib", true],
  ["/data/lib/a/b.jpg", true],
  ["/data/lib/..hidden", true],
  ["/data", false],
  ["/data/lib/a/../../secret", false],
  ["/data/lib-evil/a.jpg", false],
  ["/data/LIB/a.jpg", false],
])("%s inside /data/lib: %s", (target, inside) => {
  expect(isPathInside(target, "/data/lib", posix)).toBe(inside);
});

it.each([
  ["c:/LIB/a.jpg", true],
  ["D:\\lib\\a.jpg", false],
  ["\\\\nas\\lib\\a.jpg", false],
  ["C:\\lib\\..\\secret", false],
  ["C:\\lib/../secret", false],
  ["C:\\lib-evil\\a.jpg", false],
])("%s inside C:\\lib: %s", (target, inside) => {
  expect(isPathInside(target, "C:\\lib", win32)).toBe(inside);
});

it.each([
  ["file-link", "real/a.png"],
  ["real/not/there/yet.png", "real/not/there/yet.png"],
  ["folder-link/not/there.png", "real/not/there.png"],
  ["dangling", null],
  ["loop", null],
])("the real path of %s is %s", (path, realPath) => {
  const dir = tempDir();
  mkdirSync(join(dir, "real"));
  writeFileSync(join(dir, "real", "a.png"), "");
  symlinkSync(join(dir, "real", "a.png"), join(dir, "file-link"));
  symlinkSync(join(dir, "real"), join(dir, "folder-link"));
  symlinkSync(join(dir, "gone"), join(dir, "dangling"));
  symlinkSync(join(dir, "loop"), join(dir, "loop"));

  expect(resolveRealPath(join(dir, path))).toBe(realPath && join(dir, realPath));
});

it("knows a drive on which Windows has no real paths", () => {
  const spy = vi.spyOn(realpathSync, "native").mockImplementation(() => {
    throw systemError("EISDIR");
  });
  onTestFinished(() => spy.mockRestore());
  const dir = tempDir();

  expect(resolveRealPath(dir)).toBe(dir);
});
