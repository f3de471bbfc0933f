/*
 * Lists the import batches of the risk library and lets the user export a report on one or roll it
 * back. A rollback goes from the batch's button through a confirmation to the request, and then to
 * onChange. The parent is expected to answer onChange with a higher revision, which is handed to
 * the list.
 */
import { Badge, Button, ConfirmDialog } from "@renderer/components/ui";
import { utcToLocalTime } from "@renderer/lib/format/local-time";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { usePending } from "@renderer/lib/requests/use-pending";
import { toastSuccess } from "@renderer/stores/toast-store";
import type { RiskImportBatch } from "@shared/types";
import { useState } from "react";
import { BatchSection } from "../batch-section";
import { SOURCE_LABELS } from "./labels";
import { saveIntoFolder } from "./save-into-folder";

/**
 * Kept outside the component so that BatchSection is given the same function at each render.
 */
const loadBatches = (query: { limit: number }) => invoke("risk:batches", query);

export function ImportBatchesPanel({ revision, onChange }: { revision: number; onChange: () => void }) {
  // The batch whose rollback awaits confirmation; null keeps the dialog closed.
  const [asked, setAsked] = useState<RiskImportBatch | null>(null);
  // The dialog is closed after the request has succeeded. If it fails, the lines after it are
  // skipped, so the batch stays in the dialog and the user can confirm again or cancel.
  const rollback = usePending(() =>
    attempt(async () => {
      if (!asked) return;
      // The two counts differ in kind: entries that this batch had added are removed, while for
      // entries that existed before, just its merged judgement is withdrawn.
      const { removed, merged } = await invoke("risk:rollback-batch", { batchId: asked.batchId });
      toastSuccess(`已撤销批次：移除 ${removed} 条，撤回合并 ${merged} 条`);
      setAsked(null);
      onChange();
    }),
  );

  return (
    <>
      <BatchSection
        title="导入批次"
        openHint="展开（可撤销整批导入）"
        emptyText="还没有导入批次。"
        load={loadBatches}
        revision={revision}
      >
        {(batch) => <BatchLine batch={batch} onRollBack={() => setAsked(batch)} />}
      </BatchSection>
      {asked && (
        <ConfirmDialog
          open
          danger
          title="撤销导入批次"
          confirmText="撤销"
          onConfirm={rollback.start}
          onCancel={() => setAsked(null)}
        >
          {`将删除「${nameOf(asked)}」这一批新增的条目，并撤回它对原有条目的判定；其他批次合并过的条目会保留。此操作不可撤销。`}
        </ConfirmDialog>
      )}
    </>
  );
}

/**
 * Names a batch by local import time and size, alike in the list and in the dialog, so that the
 * user can compare the two before confirming.
 */
function nameOf({ importedAt, total }: RiskImportBatch): string {
  return `${utcToLocalTime(importedAt)} · ${total} 条`;
}

function BatchLine({ batch, onRollBack }: { batch: RiskImportBatch; onRollBack: () => void }) {
  const { batchId, imported, merged, duplicated, packagePath, rolledBackAt } = batch;
  // Asks for a folder first and passes it to the request. The returned text is the message for a
  // finished export.
  const saveReport = () =>
    saveIntoFolder("选择批次报告保存目录", async (outputDir) => {
      const { filePath } = await invoke("risk:batch-report", { batchId, outputDir });
      return `批次报告已导出：${filePath}`;
    });

  // A batch that has been rolled back shows the time instead of the button, so a second rollback
  // is not offered. Its report can still be exported.
  return (
    <>
      <div className="min-w-0 flex-1">
        <p className="flex flex-wrap items-center gap-x-3">
          <span>{nameOf(batch)}</span>
          <Badge>{SOURCE_LABELS[batch.source]}</Badge>
          <span className="text-gray-200">{`导入 ${imported} · 合并 ${merged} · 重复 ${duplicated}`}</span>
        </p>
        <p title={packagePath} className="truncate text-gray-500">
          {packagePath}
        </p>
      </div>
      <Button size="sm" onClick={saveReport}>
        导出报告
      </Button>
      {rolledBackAt ? (
        <span>{`已撤销 ${utcToLocalTime(rolledBackAt)}`}</span>
      ) : (
        <Button size="sm" className="text-danger" onClick={onRollBack}>
          撤销本批次
        </Button>
      )}
    </>
  );
}
