import { chooseLibraryFolder } from "@renderer/components/folder-picker";
import { Button } from "@renderer/components/ui";
import { clsx } from "clsx";
import type { WorkbenchModel } from "../use-workbench";
import { useImportWorkbench } from "../workbench-store";
import { csvNames } from "./folder-csv";
import { loadCsvByPaths } from "./load-csv";
import { describeScan } from "./rules";

const DOTS = { ok: "bg-success", warn: "bg-warning", info: "bg-gray-500" };

/** Says what the scan took and what it left. It never blocks the start. */
export function ResultStrip(workbench: WorkbenchModel) {
  const { lacksFolder, batchReplace, intake, review, guides, submission, target } = workbench;
  const { trace, emptyScanNotice } = intake;
  const csvName = useImportWorkbench((state) => csvNames(state.csv));
  const { rows, matchStats } = review;
  const bar = describeScan({
    imageCount: rows.length,
    trace,
    emptyScanNotice,
    csvName,
    matchStats,
    batchReplace,
    lacksFolder,
    missingLevel: target.missing,
  });
  if (!bar) return null;

  const actions = {
    "pick-folder": { children: "重新选择", onClick: intake.pickFolder },
    "choose-folder": { children: "选择文件夹", onClick: chooseLibraryFolder },
    create: { children: "去创建", onClick: workbench.createMissingLevel },
    explain: { children: "查看详情", onClick: () => guides.show("structure") },
    "load-csv": {
      children: "载入它",
      disabled: submission.step === "submitting",
      onClick: () => loadCsvByPaths(trace?.nestedCsvPaths ?? []),
    },
  };

  return (
    <div
      role="note"
      className={clsx(
        "mx-6 mt-3 flex h-8 shrink-0 items-center gap-2 rounded-lg border pr-1 pl-3 text-xs",
        bar.tone === "warn" ? "border-warning/40 bg-warning/8" : "bg-sunken",
      )}
    >
      <span className={clsx("size-2 shrink-0 rounded-full", DOTS[bar.tone])} />
      <p title={bar.text} className="flex-1 truncate">
        {bar.text}
      </p>
      {bar.action && <Button size="sm" className="h-6" {...actions[bar.action]} />}
    </div>
  );
}
