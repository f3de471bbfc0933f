/*
 * Follows one library picture through the loss and return of its drive, with a changeable flag
 * behind the `library:status` answer and fake timers for the wait.
 */
import { installFakeApi } from "@kit/fake-api";
import { useLibraryFolderStore } from "@renderer/stores/library-folder-store";
import { act, fireEvent, render, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { Picture } from "./picture";

it("notices at a lost picture that the library's drive is gone, and tries again when it is back", async () => {
  vi.useFakeTimers();
  let exists = false;
  installFakeApi({ "library:status": () => ({ configured: true, exists, root: "E:\\图库" }) });
  render(<Picture src="gravomi-file:///a.webp" alt="小狗" />);

  // The first failure sets `missingRoot`, which is part of the remembered attempt, so the image is
  // tried once more; the second failure brings up the notice.
  for (let failures = 0; failures < 2; failures++)
    await act(async () => void fireEvent.error(screen.getByRole("img")));
  screen.getByText("暂时读不到");
  expect(useLibraryFolderStore.getState().missingRoot).toBe("E:\\图库");

  exists = true;
  await act(() => vi.advanceTimersByTimeAsync(3000));
  screen.getByRole("img", { name: "小狗" });
  vi.useRealTimers();
});
