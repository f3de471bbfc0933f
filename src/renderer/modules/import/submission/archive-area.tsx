import { PinnedBar } from "@renderer/components/pinned-bar";
import { StoreCategoryGroupPicker } from "@renderer/components/structure";
import { Button } from "@renderer/components/ui";
import { clsx } from "clsx";
import { MISSING_LEVEL, NO_LIBRARY_FOLDER } from "../intake/rules";
import type { WorkbenchModel } from "../use-workbench";
import { isComplete } from "./rules";

/** The target and the start button. */
export function ArchiveArea(workbench: WorkbenchModel) {
  const { batchReplace, intake, review, target, submission } = workbench;
  const isSubmitting = submission.step === "submitting";
  const missing = missingChoice(workbench);

  return (
    <PinnedBar
      className={clsx("flex flex-col gap-1.5 text-xs", batchReplace && "border-warning/50 bg-warning/12")}
    >
      <h2 className="font-semibold">归档位置（店铺 / 品类 / 分组）</h2>
      <fieldset
        disabled={batchReplace || isSubmitting}
        className={clsx("min-w-0 text-sm", batchReplace && "opacity-50")}
      >
        <StoreCategoryGroupPicker value={target.value} onChange={target.choose} />
      </fieldset>
      {batchReplace && (
        <p className="text-center font-medium text-warning">
          {"批量替换按文件名里的货号（如 L_S_BK_000001）归档，不看上面选的位置"}
        </p>
      )}
      <Button
        variant={batchReplace ? "danger" : "primary"}
        size="lg"
        className="mt-1 min-w-56 self-center tabular-nums"
        // A scan that is still under way would add its images to a list that is already being sent.
        disabled={isSubmitting || intake.busy || review.selectedItems.length === 0 || missing !== null}
        onClick={submission.proceed}
      >
        {startLabel(workbench)}
      </Button>
      {missing && <p className="-mb-1 text-center text-gray-500">{missing}</p>}
    </PinnedBar>
  );
}

function missingChoice({ lacksFolder, batchReplace, target }: WorkbenchModel): string | null {
  if (lacksFolder) return NO_LIBRARY_FOLDER;
  if (batchReplace || isComplete(target.value)) return null;
  return target.missing ? MISSING_LEVEL[target.missing] : "请先完成店铺/品类/分组选择";
}

function startLabel({
  runningId,
  review,
  batchReplace,
  submission: { step, uploadProgress },
}: WorkbenchModel): string {
  if (runningId) return "入库任务进行中…";
  if (uploadProgress) return `上传到主机 ${uploadProgress.done}/${uploadProgress.total}…`;
  if (step === "submitting") return "提交中…";
  const count = review.selectedItems.length;
  return batchReplace ? `开始批量替换（${count} 张）` : `开始入库（${count} 张）`;
}
