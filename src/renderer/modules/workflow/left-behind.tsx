/*
 * Lists the images that dropped out on the way through a run, each with its step and error, and
 * shows nothing if there are none.
 */
import { Notice } from "@renderer/components/ui";
import type { WorkflowRun } from "@shared/types";
import { MODULE_LABELS } from "@shared/workflow";

/** A run reads as done even when some of its images did not reach the end. */
export function LeftBehind({ run }: { run: WorkflowRun }) {
  // A state without `leftBehind` adds no lines. The second state with file "a.png" and error "E"
  // gives "第 2 步", the module label in brackets, then "a.png：E".
  const lines = run.nodeStates.flatMap(({ nodeId, leftBehind = [] }, position) => {
    // If no node has this id, the label is left out and the step number remains.
    const moduleId = run.nodes.find(({ id }) => id === nodeId)?.moduleId;
    const step = `第 ${position + 1} 步${moduleId ? `（${MODULE_LABELS[moduleId]}）` : ""}`;
    return leftBehind.map(({ file, error }) => `${step}${file}：${error}`);
  });
  if (lines.length === 0) return null;

  return (
    <Notice tone="warning" title={`${lines.length} 张图片未能处理，没有进入后续步骤`}>
      <ul className="mt-1 max-h-40 overflow-y-auto select-text">
        {lines.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
    </Notice>
  );
}
