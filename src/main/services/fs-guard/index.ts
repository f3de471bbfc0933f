import { checkFolderLock, type LockCheckResult } from "./folder-lock";
import { ensureOutputWritable } from "./write-probe";

export { writeFailure } from "./write-probe";

class FsGuardService {
  /**
   * Creates the folder if need be, and clears away what a kill left there. A batch asks first, so that it fails
   * at once and not after dozens of images. `place` is what the failure calls the folder.
   */
  ensureOutputWritable(dir: string, place?: string): Promise<void> {
    return ensureOutputWritable(dir, place);
  }

  /** Whether another program holds files open inside the folder. Never fails. */
  isLocked(dir: string): Promise<LockCheckResult> {
    return checkFolderLock(dir);
  }
}

export const fsGuardService = new FsGuardService();
