/*
 * Shows that a host copy blocks library work even when its root is the empty text, which a
 * truthiness check would miss.
 */
import { useRemoteLibrary } from "@kit/remote";
import { expect, it } from "vitest";
import { assertLocalLibrary, getRemoteLibraryRoot } from "./index";

it.each(["/host/library", ""])("refuses on the copy of a host whose root is %j", (hostRoot) => {
  expect(assertLocalLibrary).not.toThrow();

  useRemoteLibrary(hostRoot);

  expect(getRemoteLibraryRoot()).toBe(hostRoot);
  expect(assertLocalLibrary).toThrow(expect.objectContaining({ code: "E_REMOTE_READONLY" }));
});
