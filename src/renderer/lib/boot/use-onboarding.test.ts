/*
 * Checks that onboarding stays hidden until the main process reports it as not completed, and
 * disappears when the machine turns out to be a partner.
 */
import { installFakeApi, remoteStatus } from "@kit/fake-api";
import { useRemoteStore } from "@renderer/stores/remote-store";
import { act, renderHook } from "@testing-library/react";
import { expect, it } from "vitest";
import { useOnboarding } from "./use-onboarding";

it("is due only after the main process says so, and never on a partner machine", async () => {
  installFakeApi({ "first-run:onboarding-status": () => ({ completed: false }) });
  const { result } = renderHook(useOnboarding);
  expect(result.current.due).toBe(false);

  // Lets the pending answer arrive and the hook redraw.
  await act(async () => {});
  expect(result.current.due).toBe(true);

  act(() => useRemoteStore.setState({ status: remoteStatus("remote") }));
  expect(result.current.due).toBe(false);
});
