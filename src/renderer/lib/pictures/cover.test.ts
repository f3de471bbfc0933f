import { installFakeApi, remoteStatus } from "@kit/fake-api";
import { useRemoteStore } from "@renderer/stores/remote-store";
import { act, renderHook, waitFor } from "@testing-library/react";
import { expect, it } from "vitest";
import { coverUrl, isCoverRelPath, useCoverSrc } from "./cover";

it.each([
  ["_covers/a.png", "D:\\lib\\", "gravomi-file:///D%3A/lib/_covers/a.png"],
  ["_covers\\\\a.png", "/", "gravomi-file:///_covers/a.png"],
  ["_covers/a.png", "\\\\nas\\lib", "gravomi-file:////nas/lib/_covers/a.png"],
  ["_covers/a.png", "", ""],
  [null, "/lib", ""],
  ["C:\\covers\\a.png", "/lib", "file:///C:/covers/a.png"],
  ["/Users/a/c.png", "", "file:///Users/a/c.png"],
  ["\\\\nas\\c.png", "/lib", "file:////nas/c.png"],
])("addresses the cover %j in the library %j", (cover, root, url) => {
  expect(coverUrl(cover, root)).toBe(url);
});

it("takes no address for a path in the library", () => {
  const values = ["HTTPS://x/a.png", "data:image/png", "gravomi-file:///a", "file:///a", "", "files/a.png"];
  expect(values.filter(isCoverRelPath)).toEqual(["files/a.png"]);
});

it("follows the host's library for as long as the host is connected", () => {
  const api = installFakeApi();
  const { result } = renderHook(() => useCoverSrc("a.png", "/lib"));

  act(() => useRemoteStore.setState({ status: remoteStatus("remote") }));
  expect(result.current).toBe("gravomi-file:///host/a.png");
  act(() => useRemoteStore.setState({ status: remoteStatus("disconnected") }));
  expect(result.current).toBe("gravomi-file:///lib/a.png");
  expect(api.calls).toEqual([]);
});

it("reads a cover outside the library once, but again after a failure", async () => {
  const api = installFakeApi({ "fs:read-data-uri": () => Promise.reject(new Error("locked")) });
  const show = () => renderHook(() => useCoverSrc("/once.png", "/lib")).result;
  await act(async () => void show());

  api.handlers["fs:read-data-uri"] = () => "data:once";
  const together = [show(), show()];
  await waitFor(() => expect(together.map((src) => src.current)).toEqual(["data:once", "data:once"]));
  const later = show();
  await waitFor(() => expect(later.current).toBe("data:once"));

  expect(api.sent("fs:read-data-uri")).toEqual(Array(2).fill({ path: "/once.png", maxEdge: 128 }));
});

it("never shows the previous cover for a new path", async () => {
  installFakeApi({
    "fs:read-data-uri": ({ path }) => (path === "/old.png" ? "data:old" : new Promise(() => {})),
  });
  const { result, rerender } = renderHook((path) => useCoverSrc(path, ""), { initialProps: "/old.png" });
  await waitFor(() => expect(result.current).toBe("data:old"));

  rerender("/new.png");
  expect(result.current).toBe("");
});
