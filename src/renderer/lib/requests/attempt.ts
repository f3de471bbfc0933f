import { toastFailure } from "@renderer/stores/toast-store";

/** Runs something that the user began. A failure becomes an error toast and the answer false. */
export async function attempt(action: () => Promise<unknown>): Promise<boolean> {
  try {
    await action();
    return true;
  } catch (error) {
    toastFailure(error);
    return false;
  }
}
