import { useLatest } from "@renderer/lib/hooks/use-latest";
import type { PreviewItem, SkippedInfo } from "@renderer/lib/intake/intake";
import { useImagePicker } from "@renderer/lib/intake/use-image-picker";
import { useStageDir } from "@renderer/lib/intake/use-stage-dir";
import { invoke } from "@renderer/lib/requests/invoke";
import { useChosenFiles } from "@renderer/stores/page-dirty-store";
import { useIsPartnerMachine } from "@renderer/stores/remote-store";
import { toastError, toastInfo } from "@renderer/stores/toast-store";
import type { FileFailure, StageResult } from "@shared/types";
import { useEffect, useState } from "react";
import { review, useReviewStore } from "../store/review-store";
import type { DecisionsGuard } from "./lost-decisions";

/** The batch of new images, and the copy of it on which a run works. Any change to it ends its review. */
export function useIntake(isBusy: boolean, askFirst: DecisionsGuard["ask"]) {
  const [items, setItems] = useState<PreviewItem[]>([]);
  const [skipped, setSkipped] = useState<SkippedInfo | null>(null);
  const [sourceFolder, setSourceFolder] = useState("");
  const [unstaged, setUnstaged] = useState<FileFailure[]>([]);
  const [uploadProgress, setUploadProgress] = useState<{ done: number; total: number } | null>(null);
  const { stageDir, invalidateStageDir, releaseStageDir } = useStageDir();
  useChosenFiles("dedupe", items.length > 0);

  const picker = useImagePicker<PreviewItem>({
    name: "图片去重",
    folderTitle: "选择待去重的图片文件夹",
    toItem: ({ path, filename, sizeBytes }) => ({ path, filename, sizeBytes }),
    setItems,
    setSkipped,
    scan: { isRemote: useIsPartnerMachine(), localScanWhenRemote: true },
    blocked: () => (isBusy ? "去重任务进行中，暂不能更改图片来源" : null),
    onScanned({ folder }) {
      startOver(folder ?? "");
      return undefined;
    },
  });

  // Whoever decides while a scan is in flight goes on with this review: its end would clear that unasked.
  const hasDecisions = useReviewStore(({ history }) => history.length > 0);
  const latestLeaveOut = useLatest(leaveOutPending);
  useEffect(() => {
    if (hasDecisions) latestLeaveOut.current();
  }, [hasDecisions, latestLeaveOut]);

  /** Work has begun on the batch as it is. */
  function leaveOutPending(): void {
    if (picker.busy) toastInfo("刚才添加的图片还没读完，没有加入这一批，需要时请重新添加");
    picker.invalidatePending();
  }

  function startOver(folder: string): void {
    review().clear();
    releaseStageDir();
    setUnstaged([]);
    setSourceFolder(folder);
  }

  function keepOnly(isKept: (item: PreviewItem) => boolean): void {
    review().clear();
    invalidateStageDir();
    setUnstaged([]);
    setItems((current) => current.filter(isKept));
  }

  function remove(path: string): void {
    if (isBusy) toastError("去重任务进行中，暂不能调整图片列表");
    else askFirst(() => keepOnly((item) => item.path !== path));
  }

  function clear(): void {
    picker.invalidatePending();
    startOver("");
    setItems([]);
    setSkipped(null);
  }

  /** Answers the folder that holds a copy of the batch. */
  async function stage(): Promise<string> {
    if (stageDir) return stageDir;
    const copy = await invoke("import:stage-files", { filePaths: items.map(({ path }) => path) });
    if (copy.staged.length === 0) throw new Error(`无法去重：${copy.skipped[0]?.reason ?? "图片拷贝失败"}`);
    releaseStageDir(copy.stageDir);
    setUnstaged(unstagedOf(copy));
    return copy.stageDir;
  }

  /** `stage` on a partner machine. It begins afresh each time, and ends at the first file that fails. */
  async function upload(): Promise<string> {
    try {
      const session = await invoke("remote:upload-begin");
      for (const [done, { path, filename }] of items.entries()) {
        setUploadProgress({ done, total: items.length });
        await invoke("remote:upload-file", { stageDir: session.stageDir, path, filename });
      }
      return session.stageDir;
    } finally {
      setUploadProgress(null);
    }
  }

  return {
    items,
    skipped,
    sourceFolder,
    /** The files that the copy lacks: no result knows of them. */
    unstaged,
    uploadProgress,
    picker: {
      pickImages: () => askFirst(picker.pickImages),
      pickFolder: () => askFirst(picker.pickFolder),
      addFromDrop: (files: File[]) => askFirst(() => picker.addFromDrop(files)),
      leaveOutPending,
    },
    keepOnly,
    remove,
    clear,
    stage,
    upload,
    forgetCopy: invalidateStageDir,
  };
}

export function unstagedOf({ skipped }: StageResult): FileFailure[] {
  return skipped.map(({ filename, reason }) => ({ file: filename, error: reason }));
}
