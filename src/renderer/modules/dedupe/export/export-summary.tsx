/*
 * Shows the outcome of an image export: the folder, the names kept and discarded, and the images
 * that could not be analysed. These come from the summary passed in and not from the live review,
 * so later decisions don't alter the lists. The bar below still offers the CSV of details and
 * leads back to step 1.
 */
import { PathChip } from "@renderer/components/intake";
import { PinnedBar } from "@renderer/components/pinned-bar";
import { Button, Notice } from "@renderer/components/ui";
import { copyText } from "@renderer/lib/clipboard";
import { FailureLines } from "../review/failed-files";
import { Panel, StepColumn, type StepProps } from "../wizard/parts";
import type { ExportSummary } from "../wizard/use-wizard";
import { DetailsButton } from "./export-controls";

/**
 * `failed` holds images that could not be analysed, not copies that went wrong. They get a notice
 * of their own and are counted in neither of the two lists.
 */
export function ExportSummaryPanel({ wizard, summary }: StepProps & { summary: ExportSummary }) {
  const { outputDir, kept, discarded, failed } = summary;

  return (
    <>
      <StepColumn>
        <Panel title="导出完成">
          <div className="flex items-center justify-between gap-3">
            <p className="min-w-0 text-xs text-gray-400 wrap-anywhere">{`导出目录：${outputDir}`}</p>
            <PathChip path={outputDir} />
          </div>
          <div className="grid grid-cols-2 gap-4">
            <NameList title={`保留 ${kept.length} 张（已导出）`} label="保留清单" names={kept} />
            <NameList title={`排除 ${discarded.length} 张（未导出）`} label="排除清单" names={discarded} />
          </div>
          {failed.length > 0 && (
            <Notice tone="danger" title={`无法分析 ${failed.length} 张（未导出）`}>
              <FailureLines failures={failed} />
            </Notice>
          )}
        </Panel>
      </StepColumn>
      <PinnedBar className="flex justify-end gap-2">
        <DetailsButton detailsExport={wizard.detailsExport} />
        <Button variant="primary" onClick={() => wizard.setStep(1)}>
          完成，返回第一步
        </Button>
      </PinnedBar>
    </>
  );
}

function NameList({ title, label, names }: { title: string; label: string; names: string[] }) {
  // One text serves both the screen and the clipboard, with one name per line. The paragraph needs
  // `whitespace-pre-line` to show those breaks. For a.png and b.png it has two lines, and the
  // message after copying speaks of 2 names. With no names the copy button is left out.
  const text = names.join("\n");
  const copy = () => copyText(text, `${label}已复制（${names.length} 个文件名）`, "复制失败，请手动选择复制");

  return (
    <section aria-label={label} className="flex flex-col gap-1">
      <header className="flex items-center justify-between">
        <h3 className="font-medium">{title}</h3>
        {names.length > 0 && (
          <Button variant="link" className="text-xs" onClick={copy}>
            复制名单
          </Button>
        )}
      </header>
      <p className="max-h-40 grow overflow-y-auto rounded-md bg-hover px-3 py-2 text-xs whitespace-pre-line wrap-anywhere">
        {text || "本批没有排除的图片。"}
      </p>
    </section>
  );
}
