import { useKeepToastsAbove } from "@renderer/components/pinned-bar";
import { Spinner } from "@renderer/components/ui";
import { useStoredFlag } from "@renderer/lib/hooks/use-stored-preference";
import { useTaskProgress } from "@renderer/lib/tasks/use-task";
import { canRemoteImport, useRemoteStore } from "@renderer/stores/remote-store";
import type { TaskProgress } from "@shared/types";
import { clsx } from "clsx";
import { Download } from "lucide-react";
import { useRunningImportId } from "./running-import";
import { useImportWorkbench } from "./workbench-store";

/** The round button over the gallery's list: the standing way into the workbench. */
export function ImportFab() {
  const isEnabled = useRemoteStore(canRemoteImport);
  const draftCount = useImportWorkbench((state) => state.draftCount);
  const progress = useTaskProgress(useRunningImportId());
  const [wasClicked, setWasClicked] = useStoredFlag("gallery.importFabHinted");
  const ref = useKeepToastsAbove<HTMLButtonElement>();
  const invites = isEnabled && !progress && !wasClicked;

  function open(): void {
    setWasClicked(true);
    useImportWorkbench.getState().setOpen(true);
  }

  return (
    <button
      ref={ref}
      type="button"
      aria-label="图片入库"
      title={
        isEnabled
          ? hintOf(progress, draftCount)
          : "协作模式下暂时不能入库：连不上主机，或主机的 Gravomi 版本太旧"
      }
      disabled={!isEnabled}
      className={clsx(
        "button button-primary absolute right-5 bottom-16 z-20 size-14 rounded-full shadow-floating disabled:bg-gray-700",
        progress && "ring-4 ring-accent/30",
      )}
      onClick={open}
    >
      {invites && (
        <span className="absolute inset-0 rounded-full ring-6 ring-accent/40 motion-safe:animate-pulse" />
      )}
      {progress ? <Spinner className="size-6" /> : <Download className="size-6" />}
      {draftCount > 0 && !progress && (
        <span className="absolute -top-1 -left-1 min-w-5 rounded-full bg-gray-100 px-1 text-2xs leading-5 text-gray-950 tabular-nums">
          {draftCount > 99 ? "99+" : draftCount}
        </span>
      )}
    </button>
  );
}

function hintOf(progress: TaskProgress | undefined, draftCount: number): string {
  if (progress)
    return `入库任务进行中…${progress.total > 0 ? `（${progress.done}/${progress.total}）` : ""}点击查看`;
  return draftCount > 0 ? `继续入库（${draftCount} 张待入库）` : "图片入库（选择文件夹或拖入图片）";
}
