import { invoke } from "@renderer/lib/requests/invoke";
import { useTask } from "@renderer/lib/tasks/use-task";
import { toastError } from "@renderer/stores/toast-store";
import type { SyncReport } from "@shared/types";
import { useCallback, useEffect, useRef, useState } from "react";

const SLOW_SCAN_MS = 30_000;

/** The scan of the library's folder, from its start to its report. */
export function useScan() {
  const [report, setReport] = useState<SyncReport | null>(null);
  const submittedAt = useRef(0);
  const { start, isRunning, taskId } = useTask<SyncReport | undefined>("sync", {
    async onEnded(outcome) {
      if (outcome.status === "failed" || outcome.status === "cancelled") return;
      const found =
        (outcome.status === "finished" && outcome.result) || (await reportSince(submittedAt.current));
      if (found) setReport(found);
      else toastError("盘点已完成，但未获取到差异报告，请重新盘点");
    },
  });

  useEffect(() => {
    if (!taskId) return;
    const timer = setTimeout(
      toastError,
      SLOW_SCAN_MS,
      "同步盘点耗时较长仍未返回结果，若已超过 1 分钟请关闭面板后重新盘点",
    );
    return () => clearTimeout(timer);
  }, [taskId]);

  const startScan = useCallback(() => {
    submittedAt.current = Date.now();
    void start(() => invoke("sync:full-scan"));
  }, [start]);

  return { report, isScanning: isRunning, taskId, startScan };
}

/** An earlier scan's report would offer to remove records whose files have come back since. */
async function reportSince(timeMs: number): Promise<SyncReport | null> {
  const report = await invoke("sync:last-report").catch(() => null);
  return report && Date.parse(report.scannedAt) >= timeMs ? report : null;
}
