/*
 * Checks that a setter kept from before a save does not bring the earlier stored value back as an
 * unsaved change.
 */
import { act, renderHook } from "@testing-library/react";
import { expect, it } from "vitest";
import { useDraft } from "./use-draft";

it("does not take up again what was stored before a save", () => {
  const form = renderHook((stored: string) => useDraft("infringement", "key", stored), { initialProps: "" });
  act(() => form.result.current[1]("LTAI"));
  // Taken before the rerender on purpose, so its closure still holds the earlier `stored`.
  const [, setValue] = form.result.current;

  form.rerender("LTAI");
  act(() => setValue((now) => now));

  expect(form.result.current).toEqual(["LTAI", expect.any(Function), false]);
});
