// The road of one batch through the three steps. Each of the hooks below holds one subject; what an event in
// one of them means for the others stands here.
import { getRunContext } from "@renderer/lib/navigation/run-context";
import { usePageWork, useShownResult } from "@renderer/stores/page-dirty-store";
import { canRemoteDedupe, isPartnerMachine } from "@renderer/stores/remote-store";
import { toastError } from "@renderer/stores/toast-store";
import type { DedupeNodeConfig, DedupeResultV2, FileFailure } from "@shared/types";
import { useEffect, useRef, useState } from "react";
import { useDetailsExport } from "../export/use-details-export";
import { type ExportOutcome, useImageExport } from "../export/use-image-export";
import { outsideGroups } from "../rules";
import { currentRecord, type ReviewRecord, review, useReviewStore } from "../store/review-store";
import { useDecisionsGuard } from "./lost-decisions";
import { useCarriedBatch } from "./use-carried-batch";
import { clearOwnResult, useDetection } from "./use-detection";
import { useIntake } from "./use-intake";
import { rememberTarget, useTarget } from "./use-target";
import { useWorkflowDecision } from "./use-workflow-decision";

export interface ExportSummary extends ExportOutcome {
  failed: FileFailure[];
  /** For the details, which can be written until the next run. */
  record: ReviewRecord | null;
}

export type Wizard = ReturnType<typeof useWizard>;

export function useWizard() {
  const [step, showStep] = useState(1);
  const [summary, setSummary] = useState<ExportSummary | null>(null);
  const [target, setTarget] = useTarget();
  const result = useReviewStore((state) => state.result);

  const guard = useDecisionsGuard();
  const carried = useCarriedBatch();
  const reviewed = useRef("");
  const workflow = useWorkflowDecision({ onEntered: enterDecision, askFirst: guard.ask, reviewed });
  const imageExport = useImageExport(closeBatch);
  const detailsExport = useDetailsExport(imageExport.outputDir, () => currentRecord() ?? summary?.record);
  // A run may fail because its copy was swept away meanwhile; the next one makes a new copy.
  const detection = useDetection({ onLoaded: enterReview, onFailed: () => intake.forgetCopy() });
  const isBusy =
    !!detection.runningTaskId ||
    detection.isWorking ||
    carried.isCarrying ||
    imageExport.state === "exporting";
  const intake = useIntake(isBusy, guard.ask);
  useFreshStart();
  usePageWork("dedupe", result !== null || carried.batch !== null);
  useShownResult("dedupe", summary !== null);

  const earlierBatch = result?.mode === "gallery" ? carried.batch : null;
  /** Every image of the batch that could not be compared, in whichever step. */
  const failures = [...(earlierBatch?.failed ?? intake.unstaged), ...(result?.failed ?? [])];
  const leftOut = outsideGroups(failures, result?.groups ?? []);
  const batchTotal = (earlierBatch ?? result)?.total ?? 0;
  const maxUnlocked = result || summary ? 3 : 1;

  function setStep(next: number): void {
    // Its undo would change what another step already goes by.
    review().forgetLastAction();
    showStep(next);
  }

  function selectStep(chosen: number): void {
    if (chosen <= maxUnlocked || chosen === step) setStep(chosen);
    else toastError("请先完成上一步（新图自去重）后再进入图库去重");
  }

  async function runSelf(): Promise<void> {
    const isRemote = isPartnerMachine();
    intake.picker.leaveOutPending();
    reviewed.current = "";
    await detection.start(
      async () => {
        if (intake.items.length === 0) throw new Error("请先选择图片（可多选）或文件夹，或直接拖入图片");
        if (!canRemoteDedupe()) throw new Error("主机版本过旧，未开放远程去重能力（请主机升级后重连）");
        return { folder: await (isRemote ? intake.upload() : intake.stage()), mode: "self" };
      },
      isRemote ? "已上传到主机，自去重任务已提交" : "自去重任务已提交",
    );
  }

  /** A workflow's result lives in memory only, until the next check or the next start. */
  function recheck(folder: string): Promise<boolean> {
    return detection.start(async () => ({ folder, mode: "self" }), "自去重任务已提交");
  }

  async function enterReview({ mode, groups }: DedupeResultV2): Promise<void> {
    setSummary(null);
    if (mode === "self" && groups.length === 0 && workflow?.offersGallery !== false) await carry();
  }

  async function carry(): Promise<void> {
    if (await carried.carry(intake.unstaged)) setStep(2);
  }

  async function runGallery(): Promise<void> {
    const { storeId, categoryId } = target;
    const isSubmitted = await detection.start(async () => {
      if (!carried.batch) throw new Error("请先完成新图自去重");
      if (!storeId || !categoryId) throw new Error("图库去重需要先选择目标店铺与品类");
      return { folder: carried.batch.dir, mode: "gallery", storeId, categoryId };
    }, "图库去重任务已提交");
    if (isSubmitted && storeId && categoryId) rememberTarget(storeId, categoryId);
  }

  function closeBatch(outcome: ExportOutcome): void {
    const record = currentRecord();
    const discarded = new Set([...(earlierBatch?.excluded ?? []), ...outcome.discarded]);
    intake.keepOnly(({ filename }) => !discarded.has(filename));
    carried.drop();
    setSummary({ ...outcome, discarded: [...discarded], failed: leftOut, record });
    setStep(3);
  }

  function clearAll(): void {
    if (isBusy) return void toastError("去重任务进行中，暂不能清空");
    intake.clear();
    carried.drop();
    clearOwnResult();
    setSummary(null);
    setStep(1);
  }

  function enterDecision({ storeId, categoryId }: Partial<DedupeNodeConfig>): void {
    setTarget((held) => {
      // A category belongs to one store, so another store's cannot stay.
      const heldCategoryId = !storeId || storeId === held.storeId ? held.categoryId : null;
      return { storeId: storeId ?? held.storeId, categoryId: categoryId ?? heldCategoryId };
    });
    if (!review().result) carried.drop();
    setSummary(null);
    setStep(reviewStepOf(review().result));
  }

  return {
    step,
    maxUnlocked,
    result,
    failures,
    leftOut,
    batchTotal,
    summary,
    target,
    isBusy,
    intake,
    detection,
    carried,
    imageExport,
    detailsExport,
    workflow,
    setTarget,
    setStep,
    selectStep,
    guard,
    runSelf: () => guard.ask(runSelf),
    recheck,
    carry,
    runGallery,
    recompare: () => guard.ask(runGallery),
    clearAll,
  };
}

export function reviewStepOf(result: DedupeResultV2 | null): number {
  return result?.mode === "gallery" ? 2 : 1;
}

/** No result of an earlier visit or of another caller is offered, except to the workflow that made it. */
function useFreshStart(): void {
  useEffect(() => {
    if (!getRunContext()) clearOwnResult();
    return () => review().clear();
  }, []);
}
