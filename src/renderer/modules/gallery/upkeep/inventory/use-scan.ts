/*
 * Runs the folder scan as a task and keeps the report that it ends with. When the task ends
 * without handing over a result, the last stored report is asked for, and it counts only if it was
 * made after this scan was requested.
 */
import { invoke } from "@renderer/lib/requests/invoke";
import { useTask } from "@renderer/lib/tasks/use-task";
import { toastError, toastInfo } from "@renderer/stores/toast-store";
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
      else toastError("盘点已完成，但没有收到结果，请重新盘点");
    },
  });

  useEffect(() => {
    if (!taskId) return;
    const timer = setTimeout(toastInfo, SLOW_SCAN_MS, "同步盘点仍在进行，图片较多时需要更久，请耐心等待");
    return () => clearTimeout(timer);
  }, [taskId]);

  const startScan = useCallback(() => {
    // Taken before the request goes out, so that this scan's own report passes the comparison in
    // reportSince.
    submittedAt.current = Date.now();
    void start(() => invoke("sync:full-scan"));
  }, [start]);

  return { report, isScanning: isRunning, taskId, startScan };
}

/** An earlier scan's report would offer to remove records whose files have come back since. */
async function reportSince(timeMs: number): Promise<SyncReport | null> {
  // A failed lookup counts as no report, which leads to the error toast.
  const report = await invoke("sync:last-report").catch(() => null);
  return report && Date.parse(report.scannedAt) >= timeMs ? report : null;
}
