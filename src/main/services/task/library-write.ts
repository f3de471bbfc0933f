import { assertLocalLibrary, assertNotPartner } from "@main/services/connection-state";
import { taskManager } from "./manager";

/**
 * Every change of the library that is no task goes through here. It is refused on a partner, on a copy of a
 * host's library and while a task executes. A task has the lane already and calls `assertLocalLibrary` itself.
 */
export async function writeToLibrary<Result>(change: () => Result | Promise<Result>): Promise<Result> {
  assertNotPartner();
  assertLocalLibrary();
  return taskManager.runExclusively(change);
}
