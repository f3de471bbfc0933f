/*
 * Asks for confirmation before either export and lists what is about to happen. Both dialogs are
 * mounted together and open from the state of their own export: the images when it is
 * "confirming", the CSV when a folder has been picked. Confirming and cancelling call back into
 * the same export objects, so the dialogs keep no state of their own.
 */
import { ReplacedFiles } from "@renderer/components/replaced-files";
import { ConfirmDialog } from "@renderer/components/ui";
import { useIsPartnerMachine } from "@renderer/stores/remote-store";
import { collectKeptFiles } from "@shared/dedupe";
import { csvRowCount, describeBatch } from "../rules";
import { review } from "../store/review-store";
import type { StepProps } from "../wizard/parts";
import { useKeptCount } from "./use-kept-count";

export function ExportDialogs({ wizard }: StepProps) {
  return (
    <>
      <ImageExportDialog wizard={wizard} />
      <DetailsExportDialog wizard={wizard} />
    </>
  );
}

/**
 * Draws nothing without a result, since the batch description needs one. The conditional facts
 * become `false` when they don't apply, and `Facts` skips those.
 */
function ImageExportDialog({ wizard: { result, batchTotal, leftOut, imageExport } }: StepProps) {
  const kept = useKeptCount();
  const isRemote = useIsPartnerMachine();
  if (!result) return null;

  return (
    <ConfirmDialog
      open={imageExport.state === "confirming"}
      title="确认导出图片"
      confirmText={`确认导出（${kept} 张）`}
      onConfirm={imageExport.confirm}
      onCancel={imageExport.cancel}
    >
      <Facts
        facts={[
          `导出目录：${imageExport.outputDir || "（未选择）"}`,
          `将导出图片：${kept} 张`,
          describeBatch(batchTotal, result),
          leftOut.length > 0 && `无法分析：${leftOut.length} 张（不导出）`,
          isRemote && "协作模式：文件将先导出到主机临时目录，再自动取回本机目录。",
        ]}
        note="导出仅复制保留图片，不修改原始文件。"
      />
      <ReplacedFiles
        outputDir={imageExport.outputDir}
        folderTitle="选择导出目录"
        foretell={foretellOutputs}
        onChangeFolder={imageExport.setOutputDir}
      />
    </ConfirmDialog>
  );
}

/**
 * Finds its record through `findRecord`, as `confirm` does, so the row count and the data source
 * shown are drawn from the same lookup as the exported file.
 */
function DetailsExportDialog({ wizard: { detailsExport } }: StepProps) {
  const isRemote = useIsPartnerMachine();
  const result = detailsExport.findRecord()?.result;
  if (!result) return null;

  return (
    <ConfirmDialog
      open={detailsExport.pendingDir !== null}
      title="导出明细 CSV"
      confirmText="确认导出"
      onConfirm={detailsExport.confirm}
      onCancel={detailsExport.cancel}
    >
      <Facts
        facts={[
          `保存目录：${detailsExport.pendingDir}`,
          `明细行数：约 ${csvRowCount(result)} 行（重复组明细 + 可用 + 无法分析）`,
          `数据来源：${result.mode === "gallery" ? "图库去重结果" : "新图自去重结果"}`,
          isRemote && "协作模式：CSV 将先在主机生成，再自动取回本机目录。",
        ]}
        note="文件名为「去重明细_时间.csv」，Excel 可直接打开。"
      />
    </ConfirmDialog>
  );
}

/**
 * Reads the store at the moment of the call instead of subscribing to it. Both lists are mapped
 * from the same kept files, so equal positions mean the same image. Without a result both are
 * empty.
 */
function foretellOutputs() {
  const { result, getExcludeList } = review();
  const kept = result ? collectKeptFiles(result, getExcludeList()) : [];
  return { names: kept.map(({ file }) => file), inputPaths: kept.map(({ path }) => path) };
}

/**
 * The text of a fact is also its React key, so two facts in one list must not read the same.
 */
function Facts({ facts, note }: { facts: (string | false)[]; note: string }) {
  return (
    <>
      <p>请确认导出信息：</p>
      <ul className="my-2 rounded-md bg-hover px-3 py-2 text-gray-100">
        {facts.map((fact) => fact && <li key={fact}>{fact}</li>)}
      </ul>
      <p className="text-xs text-gray-500">{note}</p>
    </>
  );
}
