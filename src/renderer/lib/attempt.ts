import { toastError } from "@renderer/stores/toast-store";
import { errorMessage } from "@shared/errors";

/** Runs something that the user began. A failure becomes an error toast and the answer false. */
export async function attempt(action: () => Promise<unknown>): Promise<boolean> {
  try {
    await action();
    return true;
  } catch (error) {
    toastError(errorMessage(error));
    return false;
  }
}
