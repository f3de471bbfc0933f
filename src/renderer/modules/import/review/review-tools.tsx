import { SkippedInfoTag } from "@renderer/components/intake";
import { Button, IconButton, Notice, ToggleChip } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import { useFileChooser } from "@renderer/lib/intake/use-file-chooser";
import { nameSome } from "@shared/name-some";
import { Info } from "lucide-react";
import { csvNames } from "../intake/folder-csv";
import { loadChosenCsv, removeCsv } from "../intake/load-csv";
import type { WorkbenchModel } from "../use-workbench";
import { useImportWorkbench } from "../workbench-store";
import type { MatchStats } from "./rules";
import type { Review } from "./use-review";

/** What stands above the table: the counts, the metadata's controls and filter, and what blocks the start. */
export function ReviewTools({ batchReplace, intake, review, submission, guides }: WorkbenchModel) {
  const { rows, selectedItems, metaFilter, matchStats, duplicatePaths } = review;
  const filterNote = metaFilter === "all" ? "" : "；筛选中：只入库当前可见且勾选的行";
  const advice = batchReplace
    ? "仅勾选的行会替换，请核对文件名是否为要替换的货号"
    : `仅勾选的行会入库，请核对图片与元信息是否对应${filterNote}`;

  return (
    <fieldset
      disabled={submission.step === "submitting"}
      className="flex min-w-0 shrink-0 flex-col gap-1 px-6 py-2 text-xs"
    >
      <div className="flex items-center gap-2">
        <p className="flex-1">
          <span className="text-sm font-medium">{`共 ${formatCount(rows.length)} 张待入库图片，已勾选 ${formatCount(selectedItems.length)} 张`}</span>
          <span className="text-gray-500">{`（${advice}）`}</span>
          {intake.skipped && <SkippedInfoTag info={intake.skipped} />}
        </p>
        {!batchReplace && <CsvControls onHelp={() => guides.show("csv")} />}
      </div>
      {matchStats && (
        <div className="flex items-center gap-1.5">
          <CsvStatistics {...matchStats} />
          <MatchFilter review={review} noMeta={matchStats.noMeta} />
        </div>
      )}
      {duplicatePaths.size > 0 && (
        <Notice tone="danger">
          {`勾选的图片中有 ${duplicatePaths.size} 张同名（去扩展名后一致，如 001.png 与 001.jpg）。 `}
          {"元信息按名称对应，同名的图片无法区分，已阻止提交；请取消其中多余的勾选，或先重命名再分批入库。"}
        </Notice>
      )}
    </fieldset>
  );
}

function CsvControls({ onHelp }: { onHelp: () => void }) {
  const csvName = useImportWorkbench((state) => csvNames(state.csv));
  const chooser = useFileChooser(".csv,text/csv", loadChosenCsv, { multiple: true });
  return (
    <>
      {csvName && (
        <>
          <span title={csvName} className="max-w-32 truncate text-gray-400">
            {csvName}
          </span>
          <Button variant="link" onClick={removeCsv}>
            移除
          </Button>
        </>
      )}
      <Button size="sm" onClick={chooser.open}>
        选择 CSV…
      </Button>
      {chooser.input}
      <IconButton icon={Info} className="-ml-1" label="查看 CSV 模板与列说明" onClick={onHelp} />
    </>
  );
}

function CsvStatistics({ matched, noMeta, unmatchedRows, sharedRows }: MatchStats) {
  const csv = useImportWorkbench((state) => state.csv);
  const conflicts = csv.flatMap(({ conflicts }) => conflicts);
  const errors = csv.flatMap(({ errors }) => errors);

  return (
    <p
      title={[...conflicts, ...unmatchedRows, ...sharedRows].join("、")}
      className="line-clamp-2 flex-1 text-gray-400 wrap-anywhere"
    >
      {`CSV 共 ${csv.reduce((sum, { rowCount }) => sum + rowCount, 0)} 行`}
      {errors.length > 0 && (
        <span title={errors.join("\n")} className="text-warning">{`（${errors.length} 条警告）`}</span>
      )}
      {conflicts.length > 0 && (
        <span title={`冲突文件名：${conflicts.join("、")}`} className="text-warning">
          {`，${conflicts.length} 个文件名在多个 CSV 中重复定义（后载入覆盖前者）`}
        </span>
      )}
      {` · 匹配 ${matched} 张`}
      <span className="text-warning">
        {noMeta > 0 && `，${noMeta} 张无元信息`}
        {unmatchedRows.length > 0 &&
          `，${unmatchedRows.length} 行 CSV 无对应图片 （${nameSome(unmatchedRows, 3)}）`}
        {sharedRows.length > 0 && `，${sharedRows.length} 行对应多张图片（${nameSome(sharedRows, 3)}）`}
      </span>
    </p>
  );
}

function MatchFilter({
  review: { rows, metaFilter, setMetaFilter },
  noMeta,
}: {
  review: Review;
  noMeta: number;
}) {
  const filters = [
    ["all", `全部 ${rows.length}`],
    ["matched", `已匹配 ${rows.length - noMeta}`],
    ["unmatched", `未匹配 ${noMeta}`],
  ] as const;

  return (
    <>
      <span className="text-gray-500">仅看</span>
      {filters.map(([filter, label]) => (
        <ToggleChip key={filter} pressed={filter === metaFilter} onClick={() => setMetaFilter(filter)}>
          {label}
        </ToggleChip>
      ))}
    </>
  );
}
