/*
 * Puts together the risk library tab: package import, text entries, package export, import batches
 * and the filtered entry table. The entries live in useEntries, and the filters and the table
 * share that one object. Children report changes through callbacks, upon which the panel reloads
 * the entries and, where batches are concerned, raises a revision number for the batch list.
 */
import { Button, Notice } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import { invoke } from "@renderer/lib/requests/invoke";
import { usePending } from "@renderer/lib/requests/use-pending";
import { useSettingsStore } from "@renderer/stores/settings-store";
import { toastError } from "@renderer/stores/toast-store";
import { openSettings } from "@renderer/stores/ui-store";
import { nameSome } from "@shared/name-some";
import { useState } from "react";
import { EntryFilters } from "./entry-filters";
import { EntryTable } from "./entry-table";
import { ImportBatchesPanel } from "./import-batches";
import { PackageImportPanel } from "./package-import";
import { saveIntoFolder } from "./save-into-folder";
import { TextEntryForm } from "./text-entry-form";
import { useEntries } from "./use-entries";

/**
 * Upper limit of titles named in the export message, which could otherwise grow with the library.
 */
const NAMED_OMISSIONS = 5;

type SubForm = "import" | "text";

export function RiskLibraryPanel({ isShown }: { isShown: boolean }) {
  const entries = useEntries(isShown);
  // One value for both forms, so at most one of them is open.
  const [subForm, setSubForm] = useState<SubForm | null>(null);
  // The number itself means nothing; a change in it signals that the batches have changed.
  const [batchRevision, setBatchRevision] = useState(0);
  // Null until a first page has arrived, and passed to formatCount as such.
  const total = entries.page?.total ?? null;

  // Makes the click handler for one form: pressing the button of the open form closes it, pressing
  // the other button swaps them.
  const toggle = (form: SubForm) => () => setSubForm(subForm === form ? null : form);
  // Runs after an import as well as after a rollback, since both change batches and entries alike.
  // Leaving out either step would let one of the two lists show old data.
  function showChangedBatches(): void {
    setBatchRevision((revision) => revision + 1);
    void entries.reload();
  }
  // A text entry made by hand belongs to no import, so the batch list is left as it is. The form
  // closes once the entry has been created.
  function showNewEntry(): void {
    setSubForm(null);
    void entries.reload();
  }

  // The import panel is mounted only while open, whereas the text form stays mounted and is told
  // by "open" whether to show.
  return (
    <div className="flex h-full flex-col gap-3 overflow-y-auto px-6 py-4 [scrollbar-gutter:stable] *:shrink-0">
      <MissingFolderNotice />
      <div className="flex items-center gap-2">
        <div className="min-w-0 flex-1">
          <h2 className="font-semibold">
            {entries.isFiltered ? `符合条件 ${formatCount(total)} 条` : `风险库共 ${formatCount(total)} 条`}
          </h2>
          <p className="text-xs text-gray-500">被判过违规的图，做成风险数据包后从这里导入</p>
        </div>
        <Button size="sm" aria-expanded={subForm === "import"} onClick={toggle("import")}>
          {subForm === "import" ? "收起导入" : "导入风险数据包"}
        </Button>
        <Button size="sm" aria-expanded={subForm === "text"} onClick={toggle("text")}>
          {subForm === "text" ? "收起" : "新建文字红线"}
        </Button>
        <PackageExportButton />
      </div>
      {subForm === "import" && <PackageImportPanel onEnded={showChangedBatches} />}
      <TextEntryForm open={subForm === "text"} onCreated={showNewEntry} />
      <ImportBatchesPanel revision={batchRevision} onChange={showChangedBatches} />
      <EntryFilters entries={entries} />
      <EntryTable entries={entries} />
    </div>
  );
}

function MissingFolderNotice() {
  // An empty path counts as no folder, just like an absent one. The notice goes away by itself
  // when the setting is filled, as the store is subscribed to here.
  if (useSettingsStore(({ settings }) => settings?.riskLibraryRoot)) return null;
  return (
    <Notice
      tone="warning"
      action={
        <Button size="sm" onClick={() => openSettings("ai", "infringement")}>
          去设置中选择
        </Button>
      }
    >
      还没有设置风险图库文件夹。导入风险数据包前需要先指定，风险图会复制进去统一归档。
    </Notice>
  );
}

function PackageExportButton() {
  // The pending state covers the folder dialog as well as the export, so the button cannot start a
  // second run while either is open.
  const exporting = usePending(() =>
    saveIntoFolder("选择风险数据包导出目录", async (folder) => {
      const { records, images, omitted, outputDir } = await invoke("risk:package-export", {
        outputDir: folder,
      });
      // Entries whose image is lost do not stop the export. The error names them, and the message
      // with the written counts is still returned, so the user learns of both.
      if (omitted.length > 0) toastError(omissionText(omitted));
      return `已导出风险数据包：${records} 条记录、${images} 张图片 → ${outputDir}`;
    }),
  );
  return (
    <Button size="sm" disabled={exporting.isPending} onClick={exporting.start}>
      {exporting.isPending ? "导出中…" : "导出风险数据包"}
    </Button>
  );
}

/**
 * The count covers all titles, though no more than five are to be named: with 7 lost images the
 * text says 7.
 */
function omissionText(titles: string[]): string {
  const named = nameSome(titles, NAMED_OMISSIONS);
  return `有 ${titles.length} 条风险条目的图片已丢失，没有写入风险数据包：${named}`;
}
