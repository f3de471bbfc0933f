/*
 * Shows the last step in one of three forms: the summary of a finished export, a dead end leading
 * back to step 1 when there is no result, or the confirmation of what will be exported. Inside a
 * workflow, the decision button takes the place of the folder and export controls.
 */
import { Button } from "@renderer/components/ui";
import { describeBatch } from "../rules";
import { DeadEnd, DecisionButton, Panel, StepColumn, type StepProps } from "../wizard/parts";
import { reviewStepOf } from "../wizard/use-wizard";
import { ExportControls } from "./export-controls";
import { ExportSummaryPanel } from "./export-summary";
import { useKeptCount } from "./use-kept-count";

export function ExportStep({ wizard }: StepProps) {
  const { result, summary, batchTotal, leftOut, workflow, setStep } = wizard;
  // Has to stay above the early returns, because React needs the same hooks in the same order on
  // each render.
  const kept = useKeptCount();

  // Tested before the result, so a summary is shown whether or not a result is still there.
  if (summary) return <ExportSummaryPanel wizard={wizard} summary={summary} />;
  if (!result)
    return (
      <DeadEnd text="暂无去重结果可导出，请先完成去重审核。" action="返回第一步" onBack={() => setStep(1)} />
    );

  return (
    <StepColumn>
      <Panel title={workflow ? "确认决策" : "确认导出"}>
        <div>
          <p>{describeBatch(batchTotal, result)}</p>
          <p className="font-medium">{`将导出：${kept} 张（其余已排除）`}</p>
          {leftOut.length > 0 && <p className="text-danger">{`无法分析：${leftOut.length} 张（不导出）`}</p>}
        </div>
        {workflow ? (
          <div className="flex items-center gap-3 text-xs text-gray-400">
            <DecisionButton wizard={wizard} />
            保留图将由工作流写入节点输出目录，流转给下一节点。
          </div>
        ) : (
          <ExportControls wizard={wizard} />
        )}
        <p className="text-xs text-gray-500">导出仅复制保留图片，不修改原始文件。</p>
      </Panel>
      <Button variant="link" onClick={() => setStep(reviewStepOf(result))}>
        ← 返回审核
      </Button>
    </StepColumn>
  );
}
