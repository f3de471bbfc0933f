// The images that wait to be put on boards, and the copies from which a session loads them.

import type { PreviewItem, SkippedInfo } from "@renderer/lib/intake/intake";
import { remoteUploadAll, type UploadSession } from "@renderer/lib/intake/remote-upload";
import { useImagePicker } from "@renderer/lib/intake/use-image-picker";
import { useStageDir } from "@renderer/lib/intake/use-stage-dir";
import { invoke } from "@renderer/lib/requests/invoke";
import { useChosenFiles } from "@renderer/stores/page-dirty-store";
import { useIsPartnerMachine } from "@renderer/stores/remote-store";
import { toastError } from "@renderer/stores/toast-store";
import { useRef, useState } from "react";

export type Sources = ReturnType<typeof useSources>;

/** `isInUse` from the start of a session to its end: the copies must then stay where they are. */
export function useSources(isInUse: boolean) {
  const [items, setItems] = useState<PreviewItem[]>([]);
  const [skipped, setSkipped] = useState<SkippedInfo | null>(null);
  const [folder, setFolder] = useState("");
  const { invalidateStageDir, releaseStageDir } = useStageDir();
  const uploadSession = useRef<UploadSession | null>(null);
  const isRemote = useIsPartnerMachine();
  useChosenFiles("convert", items.length > 0);

  const picker = useImagePicker<PreviewItem>({
    name: "裁剪与尺寸",
    folderTitle: "选择要转换的图片文件夹",
    toItem: ({ path, filename, sizeBytes }) => ({ path, filename, sizeBytes }),
    setItems,
    setSkipped,
    // A host takes no larger upload than its library does.
    scan: { isRemote, localScanWhenRemote: true, anySize: !isRemote },
    blocked: () => (isInUse ? "正在进入编辑，请稍候" : null),
    onScanned(scan) {
      // A scan that began before the start may end after it.
      if (!isInUse) releaseStageDir();
      setFolder(scan.folder ?? "");
      return undefined;
    },
  });

  async function copyHere(): Promise<string> {
    const { stageDir, staged, skipped } = await invoke("import:stage-files", {
      filePaths: items.map(({ path }) => path),
      anySize: true,
    });
    if (staged.length === 0) throw new Error(`无法进入编辑：${skipped[0]?.reason ?? "图片拷贝失败"}`);
    if (skipped[0]) {
      const { filename, reason } = skipped[0];
      toastError(`${skipped.length} 张图片未能加载（${filename}：${reason}）`);
    }
    releaseStageDir(stageDir);
    return stageDir;
  }

  async function uploadToHost(): Promise<string> {
    const { stageDir, failed } = await remoteUploadAll(items, uploadSession);
    if (failed.length === 0) return stageDir;
    const names = failed.slice(0, 3).join("、");
    throw new Error(
      `${failed.length} 张图片上传失败（${names}），请检查原图是否还在、网络是否正常，然后重试`,
    );
  }

  /** Answers the folder of the copies, on the machine that will hold the session. */
  const stage = isRemote ? uploadToHost : copyHere;

  return {
    items,
    skipped,
    setSkipped,
    /** From which the list was loaded; empty for picked or dropped images. */
    folder,
    picker,
    stage,
    /** Into another folder than before: under a board's former path may lie another picture by now. */
    stageAnew(): Promise<string> {
      uploadSession.current = null;
      return stage();
    },
    remove(path: string): void {
      invalidateStageDir();
      setItems((current) => current.filter((item) => item.path !== path));
    },
    clear(): void {
      picker.invalidatePending();
      releaseStageDir();
      setItems([]);
      setSkipped(null);
      setFolder("");
    },
  };
}
