/*
 * Shows the trash in a dialog and leads the user from a restore to the registration that must
 * follow it. One useTrash holds the data, and the list, the footer and the question all work on
 * it. Purging takes two steps: a row or the footer sets the target, and the question that appears
 * for it does the purge once confirmed. Restored files gather in a notice, which hands their paths
 * to the inventory.
 */
import { Button, ConfirmDialog, Dialog, Notice, ShortList } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import { formatFileSize } from "@renderer/lib/format/file-size";
import type { TrashEntry } from "@shared/types";
import { useState } from "react";
import { TrashList } from "./trash-list";
import { type RestoredFiles, type Trash, useTrash } from "./use-trash";

interface TrashPanelProps {
  /** A restore only puts the file back. The inventory then gives it a record again. */
  onOpenSync: (restoredPaths: string[]) => void;
  onClose: () => void;
}

export function TrashPanel({ onOpenSync, onClose }: TrashPanelProps) {
  const trash = useTrash();
  // A single entry, the whole trash, or null while no question is open.
  const [purgeTarget, setPurgeTarget] = useState<TrashEntry | "all" | null>(null);
  const closeButton = (
    <Button variant="ghost" size="sm" onClick={onClose}>
      关闭
    </Button>
  );

  return (
    <Dialog
      open
      title="回收站"
      widthPx={720}
      headerActions={closeButton}
      footer={<Footer trash={trash} onPurgeAll={() => setPurgeTarget("all")} />}
      onClose={onClose}
    >
      <p className="px-5 pb-3 text-xs text-gray-500">
        {
          "删除与替换时的旧文件会暂存在这里。恢复会把文件放回图库文件夹，补录后才会重新出现在图库。清理则彻底删除。"
        }
      </p>
      {/* Outside the list that scrolls, so that it is in sight whichever row was restored. */}
      {trash.restored.restoredPaths.length > 0 && <Restored {...trash.restored} onOpenSync={onOpenSync} />}
      <TrashList trash={trash} onPurge={setPurgeTarget} />
      {purgeTarget && (
        <PurgeConfirmation trash={trash} target={purgeTarget} onClose={() => setPurgeTarget(null)} />
      )}
    </Dialog>
  );
}

/**
 * Both lists cover the restores since the panel was opened, so the button passes on all of their
 * paths at once. needsManualImport adds a second list for files whose names don't tell their
 * group.
 */
function Restored({
  restoredPaths,
  needsManualImport,
  onOpenSync,
}: RestoredFiles & Pick<TrashPanelProps, "onOpenSync">) {
  return (
    <Notice
      tone="success"
      title={`已恢复 ${restoredPaths.length} 个文件`}
      className="mx-5 mb-3 shrink-0 animate-rise-in ring-2 ring-success/40"
    >
      <p className="text-gray-400">放回的位置：</p>
      <Paths label="放回的位置" paths={restoredPaths} />
      <div className="my-1.5 flex items-center gap-3">
        <Button variant="primary" onClick={() => onOpenSync(restoredPaths)}>
          去盘点并补录
        </Button>
        恢复只放回文件，补录后才会出现在图库
      </div>
      {needsManualImport.length > 0 && (
        <>
          <p className="text-warning">以下文件的文件名不是货号，看不出属于哪个分组，需手动改名后补录：</p>
          <Paths label="需手动改名" paths={needsManualImport} />
        </>
      )}
    </Notice>
  );
}

function Paths({ label, paths }: { label: string; paths: string[] }) {
  return <ShortList label={label} rows={paths} textOf={(path) => path} className="font-mono" />;
}

function Footer({ trash, onPurgeAll }: { trash: Trash; onPurgeAll: () => void }) {
  const { entries, total, totalBytes } = trash;
  // Before the first page has arrived the total is 0, which would read as an empty trash. Entries
  // on screen prove an earlier read, so the counts stay while a further page is loading.
  const isRead = trash.state === "loaded" || entries.length > 0;
  return (
    <>
      <div className="flex flex-1 flex-wrap items-center gap-x-3 text-xs">
        {isRead && (
          <span className="text-gray-400 tabular-nums">{`已显示 ${formatCount(entries.length)} / 共 ${formatCount(total)} 项（${formatFileSize(totalBytes)}）`}</span>
        )}
        {trash.isTaskRunning && (
          <span className="text-warning">有任务执行中，恢复/清理将在任务结束后可用</span>
        )}
        {trash.hasMore && (
          <Button size="sm" disabled={trash.state === "loading" || trash.isBusy} onClick={trash.loadMore}>
            加载更多
          </Button>
        )}
      </div>
      <Button variant="danger" disabled={total === 0 || !trash.canWrite} onClick={onPurgeAll}>
        清空回收站
      </Button>
    </>
  );
}

interface PurgeConfirmationProps {
  trash: Trash;
  target: TrashEntry | "all";
  onClose: () => void;
}

function PurgeConfirmation({ trash, target, onClose }: PurgeConfirmationProps) {
  // Closes the question before the request starts, so it can't be confirmed twice. The target is
  // still known here, because it belongs to the render that was clicked.
  function purge(): void {
    onClose();
    // "all" also covers entries that were not loaded. That's why the question counts with total:
    // with 2 of 3 entries on screen it names 3.
    void trash.purge(target === "all" ? { all: true } : { ids: [target.id] });
  }
  // Shared by both questions, so that they differ in their words and not in what confirming does.
  const question = { open: true, danger: true, zIndex: 60, onConfirm: purge, onCancel: onClose };

  return target === "all" ? (
    <ConfirmDialog title="清空回收站" confirmText="清空回收站" {...question}>
      {`将永久删除回收站内全部 ${formatCount(trash.total)} 项文件（${formatFileSize(trash.totalBytes)}），删除后不可恢复。确认清空？`}
    </ConfirmDialog>
  ) : (
    <ConfirmDialog title="彻底删除文件" confirmText="彻底删除" {...question}>
      {`确认彻底删除「${target.filename}」？该文件将从回收站永久移除，不可恢复。`}
    </ConfirmDialog>
  );
}
