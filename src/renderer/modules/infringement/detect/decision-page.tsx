import { Button, Notice } from "@renderer/components/ui";
import type { RunContext } from "@renderer/lib/navigation/run-context";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { usePending } from "@renderer/lib/requests/use-pending";
import { toastSuccess } from "@renderer/stores/toast-store";
import { useEffect, useState } from "react";
import { hadNoSource } from "./rules";
import { SummaryView } from "./summary-view";
import type { Results } from "./use-results";

/** For a workflow that waits at its infringement step. The workflow reads the reviews itself. */
export function DecisionPage({ runId, nodeId, results }: RunContext & { results: Results }) {
  const { showBatch, setShowFull } = results;
  // Until then the tab may hold an older batch, on which nobody should decide.
  const [isLoaded, setLoaded] = useState(false);
  useEffect(
    () =>
      void batchIdOf({ runId, nodeId })
        .then(showBatch)
        .then((batch) => setLoaded(batch !== null)),
    [runId, nodeId, showBatch],
  );
  const summary = isLoaded ? results.summary : null;

  const backToWorkflow = () => {
    window.location.hash = `/workflow?runId=${encodeURIComponent(runId)}`;
  };
  const finishing = usePending(() =>
    attempt(async () => {
      await invoke("workflow:run-continue", { runId, nodeId });
      toastSuccess("已提交侵权复核结论，工作流继续执行");
      backToWorkflow();
    }),
  );

  return (
    <div className="flex h-full flex-col gap-4 overflow-y-auto px-6 py-4">
      <section
        aria-label="工作流决策"
        className="flex flex-col gap-3 rounded-lg border border-accent/40 bg-accent/6 p-4"
      >
        <p>
          <b className="font-semibold">{`工作流决策：检出 ${summary?.high ?? "…"} 张高风险、${summary?.medium ?? "…"} 张中风险。`}</b>
          {
            " 请整组或逐张复核——「可上架」和「建议抽查」的图会流转给下一节点（云端检测未完成的除外），其余写入 "
          }
          <code>_rejected/</code>
          {" 备查。"}
        </p>
        {summary && hadNoSource(summary) && (
          <Notice tone="warning">
            本次未检测（风险库为空且未开启云端），工作流将被阻断。请先导入风险库或开启云端后重新检测。
          </Notice>
        )}
        <div className="flex gap-2">
          {summary && <Button onClick={() => setShowFull(true)}>全屏复核</Button>}
          <Button variant="primary" disabled={!summary || finishing.isPending} onClick={finishing.start}>
            {finishing.isPending ? "提交中…" : "完成复核并继续工作流"}
          </Button>
          <Button variant="ghost" onClick={backToWorkflow}>
            返回工作流
          </Button>
        </div>
      </section>
      {summary ? (
        <SummaryView summary={summary} onOpen={() => setShowFull(true)} />
      ) : (
        <p className="py-10 text-center text-gray-500">正在加载检测结果…</p>
      )}
    </div>
  );
}

/** The step hands on the images of its own check, which need not be the latest one any more. */
async function batchIdOf({ runId, nodeId }: RunContext): Promise<string | undefined> {
  const run = await invoke("workflow:run-status", { runId }).catch(() => null);
  return run?.nodeStates.find((state) => state.nodeId === nodeId)?.waitHandle?.resultId;
}
