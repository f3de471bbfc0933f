/*
 * Lists the nodes of a workflow run as rows, in the order of the run's recorded states, each with
 * its status text, its error or statistics and the buttons that fit its situation. A row is joined
 * from two records: the state, and the node definition with the same id. The buttons send a
 * request or change the address; nothing here updates the run itself, so the outcome shows once a
 * newer `run` is passed in.
 */
import { Button } from "@renderer/components/ui";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { useIsPartnerMachine } from "@renderer/stores/remote-store";
import type { WorkflowNodeDef, WorkflowNodeRunState, WorkflowNodeStatus, WorkflowRun } from "@shared/types";
import { MODULE_LABELS } from "@shared/workflow";
import { clsx } from "clsx";
import { isUnfinished } from "./rules";

const STATUS_TEXTS: Record<WorkflowNodeStatus, string> = {
  pending: "等待",
  running: "执行中",
  waiting: "待决策",
  done: "完成",
  skipped: "已跳过",
  failed: "失败",
};

/** In a run of an older version, a node that has been taken out of the preset since has no row. */
export function NodeStates({ run }: { run: WorkflowRun }) {
  return (
    <ol className="flex flex-col gap-2">
      {run.nodeStates.map((state, position) => {
        const node = run.nodes.find(({ id }) => id === state.nodeId);
        // `position` counts the states without a row as well: if the first of three states has
        // lost its node, the two rows shown are numbered 2 and 3.
        return node && <NodeState key={node.id} {...{ run, node, state, position }} />;
      })}
    </ol>
  );
}

interface NodeStateProps {
  run: WorkflowRun;
  node: WorkflowNodeDef;
  state: WorkflowNodeRunState;
}

function NodeState({ run, node, state, position }: NodeStateProps & { position: number }) {
  const { status, stats, error } = state;
  const label = MODULE_LABELS[node.moduleId];
  const hasFailed = status === "failed";
  // A node can still be "waiting" in a run that was cancelled, so its own status is not enough to
  // mark it as the current step.
  const isCurrent = isUnfinished(run) && (status === "running" || status === "waiting");
  const remark = hasFailed ? error : stats;

  return (
    <li
      aria-label={label}
      aria-current={isCurrent ? "step" : undefined}
      className={clsx(
        "card flex h-11 items-center gap-2 pr-2 pl-3",
        isCurrent && "border-accent bg-accent-soft",
        hasFailed && "border-danger/40 bg-danger/6",
      )}
    >
      <span className="w-4 text-xs text-gray-500 tabular-nums">{position + 1}</span>
      <span className="w-18 font-medium">{label}</span>
      <span
        className={clsx("flex min-w-0 flex-1 gap-2 text-xs", hasFailed ? "text-danger" : "text-gray-400")}
      >
        <span className="w-12 shrink-0">{STATUS_TEXTS[status]}</span>
        <span title={remark} className="truncate">
          {remark}
        </span>
      </span>
      <NodeActions run={run} node={node} state={state} />
    </li>
  );
}

/** A cancelled run keeps the states of its nodes, and would refuse every one of these. */
function NodeActions({ run, node, state: { status } }: NodeStateProps) {
  const ids = { runId: run.id, nodeId: node.id };
  const isPartner = useIsPartnerMachine();

  // Both must have failed. A failed node in a run with any other status falls through to the null
  // below.
  if (status === "failed" && run.status === "failed") {
    return (
      <Button size="sm" onClick={() => attempt(() => invoke("workflow:run-retry", ids))}>
        重跑节点
      </Button>
    );
  }
  if (status !== "waiting" || !isUnfinished(run)) return null;
  // Comes after the return above, so that the hint appears only where a decision is due.
  if (isPartner) return <span className="text-xs text-gray-400">断开与主机的连接后，再来决策</span>;

  const openReview = () => {
    // The ids travel in the query of the hash, as in `/dedupe?runId=r&nodeId=n`, where the
    // module's page can read them.
    window.location.hash = `/${node.moduleId}?${new URLSearchParams(ids)}`;
  };
  return (
    <>
      <Button size="sm" variant="primary" onClick={openReview}>
        进入决策
      </Button>
      {!node.required && (
        <Button size="sm" onClick={() => attempt(() => invoke("workflow:run-skip", ids))}>
          跳过
        </Button>
      )}
    </>
  );
}
