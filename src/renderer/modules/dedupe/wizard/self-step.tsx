import { EmptyState } from "@renderer/components/intake";
import { PinnedBar } from "@renderer/components/pinned-bar";
import { SourceList } from "@renderer/components/tool-page";
import { Button } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import { ExportControls } from "../export/export-controls";
import { useKeptCount } from "../export/use-kept-count";
import { Review } from "../review/review";
import { busyLabel, DecisionButton, Exits, type StepProps } from "./parts";

const HINT = [
  "点击选择一张或多张图片，也可以选整个文件夹，或把图片/文件夹直接拖入本页面（文件夹只取第一层图片）。",
  "自去重完成后可携带保留图片进入「图库去重」，或直接导出。",
].join("\n");

export function SelfStep({ wizard }: StepProps) {
  const { result, failures, workflow } = wizard;
  if (!result && workflow?.inputDir) return <LostResult wizard={wizard} folder={workflow.inputDir} />;
  if (result?.mode !== "self") return <IntakeList wizard={wizard} />;

  return (
    <>
      <Review result={result} failures={failures}>
        {!workflow && (
          <div className="card mt-4 bg-sunken p-3">
            <ExportControls wizard={wizard} />
          </div>
        )}
      </Review>
      <Exits>
        {!workflow && <ExportAtOnceButton wizard={wizard} />}
        {workflow?.offersGallery !== false && <CarryButton wizard={wizard} />}
        {workflow && <DecisionButton wizard={wizard} />}
      </Exits>
    </>
  );
}

function LostResult({ wizard, folder }: StepProps & { folder: string }) {
  return (
    <div className="m-auto flex flex-col items-center gap-4 p-6">
      <p className="text-gray-400">本次去重的结果已被其他操作清除或替换，请重新去重</p>
      <Button variant="primary" disabled={wizard.isBusy} onClick={() => wizard.recheck(folder)}>
        {busyLabel(wizard) ?? "重新去重"}
      </Button>
    </div>
  );
}

function IntakeList({ wizard }: StepProps) {
  const { items, skipped, picker, remove } = wizard.intake;
  const empty = (
    <EmptyState
      title="选择图片（可多选）或整个文件夹"
      hint={HINT}
      onPickImages={picker.pickImages}
      onPickFolder={picker.pickFolder}
    />
  );

  return (
    <>
      <div className="flex min-h-0 flex-1 flex-col overflow-y-auto px-6 py-4 [scrollbar-gutter:stable]">
        <SourceList
          heading={`共 ${formatCount(items.length)} 张待去重图片`}
          items={items}
          skipped={skipped}
          empty={empty}
          onRemove={remove}
        />
      </div>
      {items.length > 0 && (
        <PinnedBar className="flex items-center justify-between gap-4">
          <p className="text-xs text-gray-400">
            自去重：三层检测（完全相同 → 高度相似 → 视觉相似），层层过滤减少计算量。
          </p>
          <Button variant="primary" disabled={wizard.isBusy} onClick={wizard.runSelf}>
            {busyLabel(wizard) ?? `开始自去重（${items.length} 张）`}
          </Button>
        </PinnedBar>
      )}
    </>
  );
}

function CarryButton({ wizard: { detection, carried, isBusy, workflow, carry } }: StepProps) {
  const kept = useKeptCount();

  function texts() {
    if (detection.runningTaskId)
      return { children: "去重任务进行中…", title: "有去重任务执行中，请等待完成或取消" };
    if (carried.isCarrying) return { children: "正在拷贝保留图片…", title: "正在拷贝保留图片，请稍候" };
    return { children: "下一步：图库去重 →", title: "携带保留图片与图库比对" };
  }
  return (
    <Button
      variant={workflow ? "secondary" : "primary"}
      disabled={isBusy || kept === 0}
      onClick={carry}
      {...texts()}
    />
  );
}

function ExportAtOnceButton({ wizard: { isBusy, setStep } }: StepProps) {
  const kept = useKeptCount();
  return (
    <Button title="跳过图库比对，直接导出保留图片" disabled={isBusy || kept === 0} onClick={() => setStep(3)}>
      直接导出
    </Button>
  );
}
