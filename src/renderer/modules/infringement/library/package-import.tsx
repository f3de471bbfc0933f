/*
 * Leads through the import of a risk data package: choose a folder or zip, have it checked, look
 * at the preview, then import. The state of these steps lives in usePackageImport, and the
 * components here only render it and call its functions. ClosingLine decides from the preview
 * whether importing is allowed, and LastImport reports the latest finished run.
 */
import { Button, Folded, Notice, Spinner } from "@renderer/components/ui";
import { openRiskPackageGuide } from "@renderer/lib/navigation/external-links";
import { invoke } from "@renderer/lib/requests/invoke";
import type { RiskPackageImportSummary, RiskPackagePreview } from "@shared/types";
import { joinPresent } from "../format";
import { shownTitle } from "./labels";
import { Lines, PackagePreview } from "./package-preview";
import { saveIntoFolder } from "./save-into-folder";
import { type PackageImport, usePackageImport } from "./use-package-import";

export function PackageImportPanel({ onEnded }: { onEnded: () => void }) {
  const wizard = usePackageImport(onEnded);
  const { chosen, lastImport } = wizard;
  // Checking and importing both lock the two choosers, so the package cannot be swapped in the
  // middle of either.
  const isBusy = chosen?.isLoading || wizard.isImporting;

  // The preview and the closing line appear together once a check has produced a result. The last
  // import is shown independently of them, so its report can stand beside a newly chosen package.
  return (
    <section aria-label="导入风险数据包 v1" className="card flex flex-col gap-3 p-4 text-xs">
      <div>
        <h3 className="text-sm font-semibold">导入风险数据包 v1</h3>
        <p className="text-gray-500">
          可以是文件夹，也可以是 zip。导入前先校验，有问题会列出来；同一个包再导入一次，不会重复添加。
          <Button variant="link" className="text-xs" onClick={openRiskPackageGuide}>
            怎么把自己的图做成风险数据包？
          </Button>
        </p>
      </div>
      <div className="flex items-center gap-2">
        <Button size="sm" disabled={isBusy} onClick={wizard.chooseFolder}>
          选择风险数据包文件夹
        </Button>
        <Button size="sm" disabled={isBusy} onClick={wizard.chooseZip}>
          选择 zip 包
        </Button>
        <p title={chosen?.packagePath} className="truncate text-gray-400">
          {chosen?.packagePath}
        </p>
      </div>
      {chosen?.isLoading && (
        <p role="status" className="flex items-center gap-2 text-gray-400">
          <Spinner />
          正在校验风险数据包…
        </p>
      )}
      {chosen?.preview && (
        <>
          <PackagePreview preview={chosen.preview} />
          <ClosingLine packagePath={chosen.packagePath} preview={chosen.preview} wizard={wizard} />
        </>
      )}
      {lastImport && <LastImport summary={lastImport} />}
    </section>
  );
}

/**
 * Takes path and preview as separate props because the parent has already made sure that a preview
 * exists.
 */
function ClosingLine({
  packagePath,
  preview,
  wizard,
}: {
  packagePath: string;
  preview: RiskPackagePreview;
  wizard: PackageImport;
}) {
  const { blocked, importable } = preview.summary;
  // Both conditions must hold: one blocked record is enough to stop the whole import, and a
  // package can be refused without any blocked record.
  const isValid = preview.canImport && blocked === 0;
  // With 2 blocked records the button reads "修复后重试" and is disabled. With none blocked and 10
  // importable it reads "确认导入 10 条".
  const restingText = blocked > 0 ? "修复后重试" : `确认导入 ${importable} 条`;
  const saveReport = () =>
    saveIntoFolder("选择校验报告保存目录", async (outputDir) => {
      // The preview on screen is sent along, so the report describes the result that the user is
      // looking at and not a later check.
      const { filePath } = await invoke("risk:package-report", { outputDir, preview });
      return `校验报告已导出：${filePath}`;
    });

  // Choosing again opens the same kind of picker as before, judged by the path's ending: "A.ZIP"
  // leads to the zip picker, anything else to the folder picker. Checking again keeps the path,
  // which suits a package that was corrected in place.
  return (
    <div className="flex items-center gap-2 *:first:mr-auto">
      {isValid ? (
        <p className="text-success">校验通过，可以导入。</p>
      ) : (
        <p className="text-danger">有错误，改好后才能导入。</p>
      )}
      <Button onClick={saveReport}>导出校验报告</Button>
      {!isValid && (
        <>
          <Button onClick={/\.zip$/i.test(packagePath) ? wizard.chooseZip : wizard.chooseFolder}>
            重新选择
          </Button>
          <Button onClick={() => wizard.validate(packagePath)}>重新校验</Button>
        </>
      )}
      <Button
        variant="primary"
        title={blocked > 0 ? `有 ${blocked} 条记录有错误，请改好后点「重新校验」` : undefined}
        disabled={!isValid || wizard.isImporting}
        onClick={wizard.start}
      >
        {wizard.isImporting ? "导入中…" : restingText}
      </Button>
    </div>
  );
}

/**
 * Sums up one import. Skipped records turn the notice into a warning, but mere reminders leave it
 * green; the details of both are folded away below it.
 */
function LastImport({ summary }: { summary: RiskPackageImportSummary }) {
  const { imported, total, merged, duplicated, negative, warnings, skipped } = summary;
  // The first part is shown even when nothing was imported, and the others are left out at zero.
  // With 8 of 10 imported and 2 merged, the text is "导入 8 条 / 共 10 条，合并 2 条".
  const counts = [
    `导入 ${imported} 条 / 共 ${total} 条`,
    merged > 0 && `合并 ${merged} 条`,
    duplicated > 0 && `重复跳过 ${duplicated} 条`,
    negative > 0 && `确认安全 ${negative} 条`,
  ];
  return (
    <>
      <Notice
        tone={skipped.length > 0 ? "warning" : "success"}
      >{`最近一次导入：${joinPresent(counts, "，")}`}</Notice>
      {warnings.length > 0 && (
        <Folded summary={`提醒（${warnings.length}）`}>
          <Lines texts={warnings} />
        </Folded>
      )}
      {skipped.length > 0 && (
        <Folded summary={`跳过明细（${skipped.length}）`}>
          <Lines
            texts={skipped.map((record) => `第 ${record.line} 行：${shownTitle(record)} — ${record.reason}`)}
          />
        </Folded>
      )}
    </>
  );
}
