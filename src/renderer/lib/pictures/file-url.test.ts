import { afterEach, expect, it, vi } from "vitest";
import { toGravomiFileUrl } from "./file-url";

afterEach(() => vi.unstubAllGlobals());

it.each([
  ["", "3f9a", ""],
  ["/lib/狗/A_T_000001.png", undefined, "gravomi-file:///lib/%E7%8B%97/A_T_000001.png"],
  ["D:\\lib\\a b#1.png", "3f9a2c71be", "gravomi-file:///D%3A/lib/a%20b%231.png?v=3f9a2c71be"],
  ["e:/100%/x?.png", "a&b", "gravomi-file:///e%3A/100%25/x%3F.png?v=a%26b"],
  ["\\\\nas\\share\\a.png", "", "gravomi-file:////nas/share/a.png"],
  ["/😀\ud83d.png", undefined, "gravomi-file:///%F0%9F%98%80%EF%BF%BD.png"],
])("addresses %j with version %j", (path, version, url) => {
  expect(toGravomiFileUrl(path, version)).toBe(url);
});

it("uses the base that the window's shell announces", () => {
  vi.stubGlobal("gravomiFileBase", "http://127.0.0.1:4000/file");
  expect(toGravomiFileUrl("D:\\a.png")).toBe("http://127.0.0.1:4000/file/D%3A/a.png");
});
