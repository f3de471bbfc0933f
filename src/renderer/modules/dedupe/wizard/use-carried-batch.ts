import { useStageDir } from "@renderer/lib/intake/use-stage-dir";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { toastSuccess } from "@renderer/stores/toast-store";
import { collectKeptFiles } from "@shared/dedupe";
import type { FileFailure, IsoTime } from "@shared/types";
import { useEffect, useState } from "react";
import { outsideGroups } from "../rules";
import { review, useReviewStore } from "../store/review-store";
import { unstagedOf } from "./use-intake";

/** A copy of the images that the first review kept, for the comparison with the archive. */
export interface CarriedBatch {
  dir: string;
  count: number;
  /** Of the batch as it began. */
  total: number;
  /** Of the result that it was carried from. */
  scannedAt: IsoTime;
  /** What stayed behind. The second result knows nothing of either. */
  excluded: string[];
  failed: FileFailure[];
}

export function useCarriedBatch() {
  const [batch, setBatch] = useState<CarriedBatch | null>(null);
  const [isCarrying, setCarrying] = useState(false);
  const { releaseStageDir } = useStageDir();
  useEffect(() => () => releaseStageDir(), [releaseStageDir]);

  // Under another self result, or other decisions, the copy is no longer what the seller sees as kept.
  const isOutdated = useReviewStore(
    ({ result, getExcludeList }) =>
      result?.mode === "self" &&
      (result.scannedAt !== batch?.scannedAt || getExcludeList().join("/") !== batch.excluded.join("/")),
  );

  function hold(next: CarriedBatch | null): void {
    releaseStageDir(next?.dir);
    setBatch(next);
  }

  /** Answers whether it succeeded; after a failure the earlier batch stays. */
  async function carry(unstaged: FileFailure[]): Promise<boolean> {
    setCarrying(true);
    const isCarried = await attempt(async () => {
      const next = await copyKeptImages(unstaged);
      hold(next);
      toastSuccess(`已携带 ${next.count} 张保留图片进入图库去重`);
    });
    setCarrying(false);
    return isCarried;
  }

  return { batch: isOutdated ? null : batch, isCarrying, carry, drop: () => hold(null) };
}

async function copyKeptImages(unstaged: FileFailure[]): Promise<CarriedBatch> {
  const { result, getExcludeList } = review();
  const excluded = getExcludeList();
  const filePaths = result ? collectKeptFiles(result, excluded).map(({ path }) => path) : [];
  if (!result || filePaths.length === 0) throw new Error("没有保留的图片，无法进入图库去重");

  const copy = await invoke("import:stage-files", { filePaths, hold: true });
  if (copy.staged.length === 0)
    throw new Error(`无法进入图库去重：${copy.skipped[0]?.reason ?? "图片拷贝失败"}`);
  const failed = [...outsideGroups(result.failed, result.groups), ...unstaged, ...unstagedOf(copy)];
  const { total, scannedAt } = result;
  return { dir: copy.stageDir, count: copy.staged.length, total, scannedAt, excluded, failed };
}
