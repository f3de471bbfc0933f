/*
 * Offers the folder choice and the two export buttons. The image button copies nothing itself:
 * `imageExport.ask` only opens the confirmation, and the button is disabled during an export or
 * when no image would be kept.
 */
import { FolderPicker } from "@renderer/components/folder-picker";
import { Button } from "@renderer/components/ui";
import type { StepProps } from "../wizard/parts";
import type { Wizard } from "../wizard/use-wizard";
import { useKeptCount } from "./use-kept-count";

/**
 * The step sets only the emphasis of the image button: primary on step 3, secondary on any other.
 */
export function ExportControls({ wizard: { imageExport, detailsExport, step } }: StepProps) {
  const kept = useKeptCount();
  const isExporting = imageExport.state === "exporting";

  return (
    <div className="flex flex-wrap gap-2">
      <FolderPicker
        title="选择导出目录"
        placeholder="导出目录（仅复制，不动原文件）"
        value={imageExport.outputDir}
        onChange={imageExport.setOutputDir}
      />
      <Button
        variant={step === 3 ? "primary" : "secondary"}
        title="导出审核通过的图片"
        disabled={isExporting || kept === 0}
        onClick={imageExport.ask}
      >
        {isExporting ? "导出中…" : `确认并导出（${kept} 张）`}
      </Button>
      <DetailsButton detailsExport={detailsExport} />
    </div>
  );
}

/**
 * Takes just the `detailsExport` part of the wizard.
 */
export function DetailsButton({ detailsExport: { isExporting, ask } }: Pick<Wizard, "detailsExport">) {
  return (
    <Button disabled={isExporting} onClick={ask}>
      {isExporting ? "导出中…" : "导出明细 CSV"}
    </Button>
  );
}
