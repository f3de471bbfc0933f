import { StoreCategoryGroupPicker } from "@renderer/components/structure";
import { Button } from "@renderer/components/ui";
import { useKeptCount } from "../export/use-kept-count";
import { FailedFiles } from "../review/failed-files";
import { Review } from "../review/review";
import { busyLabel, DeadEnd, DecisionButton, Exits, Panel, StepColumn, type StepProps } from "./parts";

export function GalleryStep({ wizard }: StepProps) {
  const { result, failures, carried, summary, setStep } = wizard;

  if (result?.mode === "gallery") {
    return (
      <>
        <Review result={result} failures={failures} />
        <GalleryExits wizard={wizard} />
      </>
    );
  }
  if (!carried.batch) {
    const text = summary
      ? "这一批已经导出。要再和图库比对，请从第一步重新开始。"
      : "请先完成「新图自去重」，再携带保留图片进入本步骤。";
    return <DeadEnd text={text} action="返回上一步" onBack={() => setStep(1)} />;
  }
  return (
    <StepColumn>
      <FailedFiles failures={carried.batch.failed} />
      <TargetPanel wizard={wizard} count={carried.batch.count} />
      <Button variant="link" onClick={() => setStep(1)}>
        ← 返回自去重
      </Button>
    </StepColumn>
  );
}

function TargetPanel({ wizard, count }: StepProps & { count: number }) {
  const { target, setTarget, isBusy, runGallery } = wizard;
  const isChosen = target.storeId !== null && target.categoryId !== null;

  return (
    <Panel title="图库比对">
      <p className="text-gray-400">
        {`将携带的 ${count} 张保留图片与图库比对。比对范围：目标店铺全部品类 + 其他店铺的所选品类。`}
      </p>
      <fieldset className="flex flex-col gap-2">
        <legend className="mb-2 font-medium">目标（店铺 / 品类）</legend>
        <StoreCategoryGroupPicker
          showGroup={false}
          value={{ ...target, groupId: null }}
          onChange={setTarget}
        />
        <p className="text-xs text-gray-500">
          默认保留上次选择，可更改；比对范围：目标店铺全部品类 + 其他店铺的所选品类。
        </p>
      </fieldset>
      <div className="flex items-center gap-3">
        <Button variant="primary" disabled={isBusy || !isChosen} onClick={runGallery}>
          {busyLabel(wizard) ?? "开始图库去重"}
        </Button>
        {!isChosen && <p className="text-xs text-warning">请先选择店铺与品类</p>}
      </div>
    </Panel>
  );
}

function GalleryExits({ wizard }: StepProps) {
  const { workflow, isBusy, setStep, recompare } = wizard;
  const kept = useKeptCount();

  return (
    <Exits>
      <Button title="使用相同店铺/品类重新比对" disabled={isBusy} onClick={recompare}>
        重新比对
      </Button>
      {workflow ? (
        <DecisionButton wizard={wizard} />
      ) : (
        <Button variant="primary" disabled={isBusy || kept === 0} onClick={() => setStep(3)}>
          下一步：导出 →
        </Button>
      )}
    </Exits>
  );
}
