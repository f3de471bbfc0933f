import { ClearButton, PathChip } from "@renderer/components/intake";
import { PageTitle, TopBar } from "@renderer/components/top-bar";
import { Button, SegmentedControl } from "@renderer/components/ui";
import { clsx } from "clsx";
import { ChevronDown } from "lucide-react";
import type { WorkbenchModel } from "./use-workbench";

const MODES = [
  { value: "import", label: "入库" },
  { value: "replace", label: "替换" },
] as const;

export function WorkbenchTopBar({
  isLocked,
  intake,
  review,
  batchReplace,
  setBatchReplace,
  clearAll,
  minimise,
}: WorkbenchModel) {
  const left = (
    <>
      <PageTitle>图片入库</PageTitle>
      <SegmentedControl
        label="模式"
        options={MODES}
        value={batchReplace ? "replace" : "import"}
        disabled={isLocked}
        onChange={(mode) => setBatchReplace(mode === "replace")}
      />
      {batchReplace && <span className="text-xs font-medium text-warning">批量替换：按货号换掉已有图片</span>}
    </>
  );
  const right = (
    <>
      {intake.sourceFolder && <PathChip prefix="来源" path={intake.sourceFolder} />}
      {review.rows.length > 0 && (
        <ClearButton
          title="清空待入库图片列表"
          confirmMessage="确认清空待入库图片列表？原始文件不受影响。"
          disabled={isLocked}
          onClick={clearAll}
        />
      )}
      <Button size="sm" title="收起入库窗口，回到图库（待入库列表会保留）" onClick={minimise}>
        <ChevronDown className="size-3.5" />
        收起
      </Button>
    </>
  );

  return (
    <div className={clsx("shrink-0", batchReplace && "bg-warning/12 *:border-warning/50")}>
      <TopBar left={left} right={right} />
    </div>
  );
}
