import { remoteUploadAll, type UploadSession } from "@renderer/lib/intake/remote-upload";
import { toastError } from "@renderer/stores/toast-store";
import { useEffect, useRef, useState } from "react";
import type { ReviewRow } from "../review/rules";
import { useImportWorkbench } from "../workbench-store";
import { type Uploaded, underUploadNames } from "./rules";

const NAMED_UPLOADS = 3;

/** Brings the ticked files into a folder on the host, which is kept for the next try after a failure. */
export function useUpload() {
  const session = useRef<UploadSession>(null);
  const [progress, setProgress] = useState<{ done: number; total: number } | null>(null);

  // The host knows an uploaded file only by name and size, which another list may give to another design.
  useEffect(
    () =>
      useImportWorkbench.subscribe(({ items, checked }, previous) => {
        if (items !== previous.items || checked !== previous.checked) session.current = null;
      }),
    [],
  );

  /** Null, after a toast, unless every file has arrived. */
  async function upload(rows: ReviewRow[]): Promise<Uploaded | null> {
    const { stageDir, failed, renames } = await remoteUploadAll(rows, session, (done, total) =>
      setProgress({ done, total }),
    );
    if (failed.length === 0) return { folder: stageDir, rows: underUploadNames(rows, renames) };

    const names = failed.slice(0, NAMED_UPLOADS).join("、");
    toastError(`${failed.length} 张图片上传失败（${names}），请检查网络后再次提交，已传部分自动续传`);
    return null;
  }

  return { upload, progress, hideProgress: () => setProgress(null) };
}
