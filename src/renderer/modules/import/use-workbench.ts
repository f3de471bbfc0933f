import { useLacksLibraryFolder } from "@renderer/stores/library-folder-store";
import { toastError } from "@renderer/stores/toast-store";
import { useState } from "react";
import type { GalleryBelow } from "./gallery-below";
import { useGuides } from "./guides/use-guides";
import { useIntake } from "./intake/use-intake";
import { useReview } from "./review/use-review";
import { useRunningImportId } from "./running-import";
import { useSubmission } from "./submission/use-submission";
import { useTarget } from "./submission/use-target";
import { useImportWorkbench } from "./workbench-store";

export type WorkbenchModel = ReturnType<typeof useWorkbench>;

/** The intake, the review and the submission, and how they act on one another. */
export function useWorkbench(gallery: GalleryBelow) {
  const open = useImportWorkbench((state) => state.open);
  const lacksFolder = useLacksLibraryFolder();
  const runningId = useRunningImportId();
  const guides = useGuides();
  const [batchReplace, setBatchReplace] = useState(false);
  const review = useReview(batchReplace);
  const submission = useSubmission({
    gallery,
    review,
    batchReplace,
    isImportRunning: runningId !== null,
    onSubmitted,
  });
  const target = useTarget(gallery, open, submission.step);

  const isLocked = runningId !== null || submission.step === "submitting";
  // A submission ends by emptying the list, and with it whatever would have been added meanwhile. A scan
  // begun behind a confirmation could end that late too.
  const intake = useIntake({ isLocked: isLocked || submission.step !== "idle", batchReplace });

  function reset(): void {
    intake.reset();
    target.reset();
    useImportWorkbench.getState().clearDraft();
  }

  function onSubmitted(): void {
    reset();
    minimise();
  }

  function createMissingLevel(): void {
    if (target.missing) gallery.create(target.missing, target.value);
    minimise();
  }

  function clearAll(): void {
    if (isLocked) {
      toastError("入库任务进行中，暂不能清空");
      return;
    }
    reset();
  }

  return {
    open,
    minimise,
    clearAll,
    createMissingLevel,
    lacksFolder,
    runningId,
    isLocked,
    batchReplace,
    setBatchReplace,
    intake,
    review,
    target,
    submission,
    guides,
  };
}

function minimise(): void {
  useImportWorkbench.getState().setOpen(false);
}
