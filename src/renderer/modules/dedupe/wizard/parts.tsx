// What the three steps are put together from.
import { PinnedBar } from "@renderer/components/pinned-bar";
import { Button } from "@renderer/components/ui";
import type { ReactNode } from "react";
import { useKeptCount } from "../export/use-kept-count";
import { useReviewStore } from "../store/review-store";
import type { Wizard } from "./use-wizard";

export interface StepProps {
  wizard: Wizard;
}

/** A step without a review: one column that scrolls. */
export function StepColumn({ children }: { children: ReactNode }) {
  return (
    <div className="min-h-0 flex-1 overflow-y-auto p-6 low:py-4">
      <div className="mx-auto flex max-w-2xl flex-col items-start gap-3 *:not-[button]:self-stretch">
        {children}
      </div>
    </div>
  );
}

export function Panel({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section aria-label={title} className="card flex flex-col gap-3 p-4">
      <h2 className="text-base font-semibold">{title}</h2>
      {children}
    </section>
  );
}

/** Says why a step has nothing to show, and leads back to the first. */
export function DeadEnd({ text, action, onBack }: { text: string; action: string; onBack: () => void }) {
  return (
    <div className="m-auto flex flex-col items-center gap-4 p-6">
      <p className="text-gray-400">{text}</p>
      <Button onClick={onBack}>{action}</Button>
    </div>
  );
}

/** The ways on from a review. They stay in sight below any number of groups. */
export function Exits({ children }: { children: ReactNode }) {
  const kept = useKeptCount();
  const excluded = useReviewStore((state) => state.getExcludeList().length);
  const pending = useReviewStore((state) => state.getStats().pending);

  return (
    <PinnedBar className="flex items-center gap-2">
      <p className="min-w-0 flex-1 text-xs leading-4">
        {excluded > 0 && <span className="block text-danger">{`已排除 ${excluded} 张`}</span>}
        {pending > 0 && (
          <span className="block text-warning">{`${pending} 组待审核，未决策的图片将保留`}</span>
        )}
      </p>
      <p className="font-medium">{`本批保留 ${kept} 张，下一步：`}</p>
      {children}
    </PinnedBar>
  );
}

/** In a workflow it takes the place of every way to the export. */
export function DecisionButton({ wizard: { workflow, isBusy } }: StepProps) {
  const kept = useKeptCount();
  if (!workflow) return null;
  return (
    <Button
      variant="primary"
      title="提交保留清单，工作流继续执行"
      disabled={isBusy || workflow.isFinishing || kept === 0}
      onClick={workflow.finish}
    >
      {workflow.isFinishing ? "提交中…" : `完成决策并继续工作流（${kept} 张）`}
    </Button>
  );
}

/** What a start button reads in place of its own text while the page is busy. */
export function busyLabel({ detection, intake: { uploadProgress } }: Wizard): string | null {
  if (detection.runningTaskId) return "去重任务进行中…";
  if (uploadProgress) return `上传到主机 ${uploadProgress.done}/${uploadProgress.total}…`;
  return detection.isWorking ? "提交中…" : null;
}
