// The import task reads one folder. The ticked files are copied into a staging folder, or uploaded into one
// on the host; after a failure that folder is kept for the next try.

import { remoteUploadAll, type UploadSession } from "@renderer/lib/intake/remote-upload";
import { useStageDir } from "@renderer/lib/intake/use-stage-dir";
import { invoke } from "@renderer/lib/requests/invoke";
import { toastError } from "@renderer/stores/toast-store";
import { nameSome } from "@shared/name-some";
import { useEffect, useRef, useState } from "react";
import type { ReviewRow } from "../review/rules";
import { useImportWorkbench } from "../workbench-store";
import { type Copied, underUploadNames } from "./rules";

const NAMED_UPLOADS = 3;
const NAMED_COPIES = 10;

export function useCopies() {
  const { stageDir, invalidateStageDir, releaseStageDir } = useStageDir();
  const stagedRows = useRef<ReviewRow[]>(null);
  const session = useRef<UploadSession>(null);
  const [uploadProgress, setUploadProgress] = useState<{ done: number; total: number } | null>(null);

  // The host knows an uploaded file only by name and size, which another list may give to another design.
  useEffect(
    () =>
      useImportWorkbench.subscribe(({ items, checked }, previous) => {
        if (items !== previous.items || checked !== previous.checked) session.current = null;
      }),
    [],
  );

  /** Null, after a toast, when there is nothing to import. */
  async function stage(rows: ReviewRow[]): Promise<Copied | null> {
    if (stageDir && rows === stagedRows.current) return { folder: stageDir, rows };

    const filePaths = rows.map(({ path }) => path);
    const {
      stageDir: folder,
      staged,
      skipped,
    } = await invoke("import:stage-files", {
      filePaths,
      forImport: true,
    });
    releaseStageDir(folder);
    // An incomplete folder is not used twice: the next try may be able to read the other files.
    stagedRows.current = skipped.length === 0 ? rows : null;

    if (skipped.length > 0) {
      const failed = skipped.map(({ filename, reason }) => `${filename}（${reason}）`);
      toastError(`${skipped.length} 张图片拷贝失败，未能入库：${nameSome(failed, NAMED_COPIES)}`);
    }
    return staged.length > 0 ? { folder, rows } : null;
  }

  /** Null, after a toast, unless every file has arrived. */
  async function upload(rows: ReviewRow[]): Promise<Copied | null> {
    const { stageDir, failed, renames } = await remoteUploadAll(rows, session, (done, total) =>
      setUploadProgress({ done, total }),
    );
    if (failed.length === 0) return { folder: stageDir, rows: underUploadNames(rows, renames) };

    const names = failed.slice(0, NAMED_UPLOADS).join("、");
    toastError(`${failed.length} 张图片上传失败（${names}），请检查网络后再次提交，已传部分自动续传`);
    return null;
  }

  return {
    stage,
    upload,
    uploadProgress,
    hideProgress: () => setUploadProgress(null),
    /** The folder now belongs to a task, which may read it much later. The main process sweeps it up. */
    handOver: invalidateStageDir,
    discard: () => releaseStageDir(),
  };
}
