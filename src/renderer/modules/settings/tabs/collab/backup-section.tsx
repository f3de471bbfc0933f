/*
 * Lets the user restore the backup of this machine's gallery records by hand. The connection mode
 * from the remote store and the backup status from a query together decide whether the button
 * works and what the hint beside it says. A confirmed restore writes the new connection status
 * into that store, then refreshes the gallery and asks about the backup again.
 */
import { Button, ConfirmDialog } from "@renderer/components/ui";
import { utcToLocalTime } from "@renderer/lib/format/local-time";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { usePending } from "@renderer/lib/requests/use-pending";
import { useQuery } from "@renderer/lib/requests/use-query";
import { refreshGallery } from "@renderer/modules/gallery";
import { useRemoteStore } from "@renderer/stores/remote-store";
import { toastSuccess } from "@renderer/stores/toast-store";
import type { RemoteBackupStatus, RemoteStatus } from "@shared/api";
import { useState } from "react";
import { Hint, Section } from "../../layout";

/**
 * Defined outside the component, so `useQuery` gets the same function on every render without a
 * `useCallback`.
 */
const askBackup = () => invoke("remote:backup-status");

export function BackupSection() {
  const mode = useRemoteStore((state) => state.status?.mode);
  // Connecting writes a backup, and disconnecting uses it up.
  const { data, failed, reload } = useQuery(askBackup, { revision: mode });
  // After a failed query an older answer is not relied on, and the button stays off.
  const backup = failed ? undefined : data;
  const [isConfirming, setConfirming] = useState(false);

  const restoring = usePending(() =>
    attempt(async () => {
      setConfirming(false);
      useRemoteStore.setState({ status: await invoke("remote:restore-backup") });
      // The restore uses the backup up, so its status has to be asked for again. The success
      // message waits for both calls, and is skipped if either rejects.
      await Promise.all([refreshGallery(), reload()]);
      toastSuccess("已恢复本机备份数据");
    }),
  );
  // While the mode or the backup status is still unknown this is false or undefined, which both
  // disable the button.
  const canRestoreBackup = mode === "local" && backup?.available && !restoring.isPending;

  return (
    <Section title="本地数据备份">
      <Hint>进入协作模式前会自动备份本机的图库记录，断开后自动还原；万一没有还原，可在这里手动恢复。</Hint>
      <div className="flex items-center gap-3">
        <Button disabled={!canRestoreBackup} onClick={() => setConfirming(true)}>
          {restoring.isPending ? "恢复中…" : "恢复本地备份"}
        </Button>
        <Hint>{backupHint(mode, backup)}</Hint>
      </div>
      <ConfirmDialog
        open={isConfirming}
        danger
        title="恢复本地备份"
        confirmText="恢复备份"
        onConfirm={restoring.start}
        onCancel={() => setConfirming(false)}
      >
        恢复会清空本机现在的图库记录，换成备份里的。此操作不可撤销；还原成功后备份文件会被删除。确认恢复？
      </ConfirmDialog>
    </Section>
  );
}

/**
 * The mode is tested before the backup: in "remote" mode the hint says to disconnect first even
 * when a backup is available, in line with the disabled button.
 */
function backupHint(mode: RemoteStatus["mode"] | undefined, backup: RemoteBackupStatus | undefined): string {
  if (!mode) return "正在加载连接状态…";
  if (mode === "remote") return "已连接主机，请先断开连接再恢复本机备份";
  if (mode === "disconnected") return "连接已失联但仍在重连中，请先断开连接再恢复本机备份";
  if (!backup) return "正在查询备份状态…";
  if (!backup.available) return "没有可恢复的本机备份";
  return backup.savedAt ? `备份时间：${utcToLocalTime(backup.savedAt)}` : "存在可恢复的本机备份";
}
