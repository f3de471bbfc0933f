import { Button } from "@renderer/components/ui";
import { IpcInvokeError, invokeLocal } from "@renderer/lib/requests/invoke";
import { usePending } from "@renderer/lib/requests/use-pending";
import { useRemoteStore } from "@renderer/stores/remote-store";
import { toastError } from "@renderer/stores/toast-store";
import { errorMessage } from "@shared/errors";
import { TriangleAlert } from "lucide-react";

export function ConnectionBanner() {
  const status = useRemoteStore((state) => state.status);
  const reconnection = usePending(reconnect);
  if (status?.mode !== "disconnected") return null;

  return (
    <div
      role="alert"
      className="flex h-10 shrink-0 items-center gap-2 border-b border-warning/30 bg-warning/10 px-6"
    >
      <TriangleAlert className="size-4 shrink-0 text-warning" />
      <p className="min-w-0 flex-1 truncate text-xs" title={status.error ?? undefined}>
        与主机失去连接，正在自动重连…（图库暂不可用，抠图、放大和压缩照常）
        {status.error && <span className="text-gray-400">｜最近失败原因：{status.error}</span>}
      </p>
      <Button size="sm" disabled={reconnection.isPending} onClick={reconnection.start}>
        {reconnection.isPending ? "重连中…" : "立即重连"}
      </Button>
    </div>
  );
}

/** A success arrives as a new connection status. */
async function reconnect(): Promise<void> {
  try {
    const { mode, error } = await invokeLocal("remote:reconnect");
    if (mode === "disconnected") toastError(`重连失败：${error}`);
  } catch (error) {
    toastError(error instanceof IpcInvokeError ? `重连失败：${error.message}` : errorMessage(error));
  }
}
