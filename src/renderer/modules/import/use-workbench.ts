import type { PickerValue } from "@renderer/components/structure";
import { useGalleryStore } from "@renderer/modules/gallery";
import { toastError } from "@renderer/stores/toast-store";
import { useEffect, useRef } from "react";
import { useGuides } from "./guides/use-guides";
import { useIntake } from "./intake/use-intake";
import { useReview } from "./review/use-review";
import { useRunningImportId } from "./running-import";
import { useSubmission } from "./submission/use-submission";
import { useImportWorkbench } from "./workbench-store";

export type WorkbenchModel = ReturnType<typeof useWorkbench>;

/** The intake, the review and the submission, and how they act on one another. */
export function useWorkbench() {
  const open = useImportWorkbench((state) => state.open);
  const runningId = useRunningImportId();
  const guides = useGuides();
  const target = useTarget(open);
  const review = useReview();
  const submission = useSubmission({ review, isImportRunning: runningId !== null, onSubmitted });

  const isLocked = runningId !== null || submission.step === "submitting";
  // A submission ends by emptying the list, and with it whatever would have been added meanwhile. A scan
  // begun behind a confirmation could end that late too.
  const intake = useIntake({
    isLocked: isLocked || submission.step !== "idle",
    onNewImages: submission.discardCopies,
  });

  function reset(): void {
    intake.reset();
    target.reset();
    useImportWorkbench.getState().clearDraft();
  }

  function onSubmitted(): void {
    reset();
    minimise();
  }

  function clearAll(): void {
    if (isLocked) {
      toastError("入库任务进行中，暂不能清空");
      return;
    }
    submission.discardCopies();
    reset();
  }

  return { open, minimise, clearAll, runningId, isLocked, intake, review, target, submission, guides };
}

function minimise(): void {
  useImportWorkbench.getState().setOpen(false);
}

/** Until the user chooses a target, each opening takes the place that the gallery shows. */
function useTarget(open: boolean) {
  const value = useImportWorkbench((state) => state.picker);
  const isPristine = useRef(true);
  useEffect(() => {
    if (open && isPristine.current) useImportWorkbench.getState().setPicker(useGalleryStore.getState().nav);
  }, [open]);

  return {
    value,
    choose(chosen: PickerValue) {
      isPristine.current = false;
      useImportWorkbench.getState().setPicker(chosen);
    },
    reset() {
      isPristine.current = true;
    },
  };
}
