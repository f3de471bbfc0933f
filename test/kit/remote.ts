import * as connection from "@main/services/connection-state/connection";
import { onTestFinished, vi } from "vitest";

/** Until the test ends, `getRemoteLibraryRoot` gives this root and `assertLocalLibrary` refuses. */
export function useRemoteLibrary(hostRoot = "/host/library"): void {
  const spy = vi.spyOn(connection, "getRemoteLibraryRoot").mockReturnValue(hostRoot);
  onTestFinished(() => spy.mockRestore());
}
