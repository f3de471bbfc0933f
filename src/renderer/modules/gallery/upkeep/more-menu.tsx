/*
 * Draws the toolbar's menu of occasional tools. Most of the work happens elsewhere: the items hand
 * a panel or a summary to the callbacks, and the CSV item opens a file chooser whose file goes to
 * the import hook. Items wrapped in HostOnlyItem are disabled on a partner machine, while the last
 * summary and the glossary stay usable there.
 */
import { Badge, Menu, MenuItem } from "@renderer/components/ui";
import { useFileChooser } from "@renderer/lib/intake/use-file-chooser";
import { useIsPartnerMachine } from "@renderer/stores/remote-store";
import { toastInfo } from "@renderer/stores/toast-store";
import type { ImportSummary } from "@shared/types";
import { Ellipsis } from "lucide-react";
import { useMetaCsvImport } from "../batch/use-meta-csv-import";
import type { Panel } from "../panels";
import { useGalleryStore } from "../store/gallery-store";
import { ToolbarButton } from "../toolbar/toolbar-button";
import { getLastImportSummary } from "../use-import-summary";

export interface MoreMenuActions {
  onOpenPanel: (panel: Panel) => void;
  onOpenSummary: (summary: ImportSummary) => void;
}

/** The tools that a seller needs now and then. */
export function MoreMenu({ compact, onOpenPanel, onOpenSummary }: MoreMenuActions & { compact: boolean }) {
  // The CSV import needs an open category. Without one the item stays visible but disabled, and
  // its title says why.
  const canMetaImport = useGalleryStore((state) => state.nav.categoryId !== null);
  const { metaImporting, handleMetaCsv } = useMetaCsvImport();
  const chooser = useFileChooser(".csv,text/csv", handleMetaCsv);
  const trigger = (
    <ToolbarButton
      icon={Ellipsis}
      label="实用工具"
      title="实用工具：批量补元信息 / 入库汇总 / 同步盘点 / 回收站 / 名词说明"
      compact={compact}
    />
  );

  // The chooser's input is drawn beside the menu and not in it, so it doesn't vanish with the list
  // when the item is selected.
  return (
    <>
      <Menu trigger={trigger} style={{ width: 240 }}>
        <HostOnlyItem
          hint="用 CSV 按货号补产品 ID / 标题等"
          title={
            canMetaImport
              ? "用 CSV 给已入库的图片补元信息：文件名一列填货号，其他和入库时一样"
              : "进入具体品类后可用"
          }
          disabled={!canMetaImport || metaImporting}
          onSelect={chooser.open}
        >
          {metaImporting ? "导入中…" : "批量补充元信息"}
        </HostOnlyItem>
        <LastSummaryItem onOpen={onOpenSummary} />
        <HostOnlyItem
          hint="在图库文件夹里改动过文件后用"
          title="检查图库文件夹，找出丢失、挪动过和没有登记的文件"
          onSelect={() => onOpenPanel({ kind: "inventory", focusPaths: [] })}
        >
          同步盘点
        </HostOnlyItem>
        <HostOnlyItem
          hint="恢复误删或替换前的旧文件"
          title="查看已删除或替换前的旧文件，可恢复或彻底删除"
          onSelect={() => onOpenPanel({ kind: "trash" })}
        >
          回收站
        </HostOnlyItem>
        <MenuItem hint="货号、可搜图、已下架……是什么意思" onSelect={() => onOpenPanel({ kind: "glossary" })}>
          名词说明
        </MenuItem>
      </Menu>
      {chooser.input}
    </>
  );
}

/** Drawn only while the list is open, so the summary is looked up at that moment. */
function LastSummaryItem({ onOpen }: { onOpen: (summary: ImportSummary) => void }) {
  // Looks the summary up again, because it can lapse between the drawing of the item and the
  // click. The item then explains itself with a toast and opens nothing.
  function open(): void {
    const summary = getLastImportSummary();
    if (summary) onOpen(summary);
    else toastInfo("没有刚完成的入库任务。入库结束后，汇总会在这里保留半分钟");
  }

  return getLastImportSummary() ? (
    <MenuItem
      hint="上次入库的结果统计与失败明细"
      title="查看最近一次入库任务的汇总统计与失败明细"
      onSelect={open}
    >
      查看最近入库汇总
      <Badge tone="accent">有记录</Badge>
    </MenuItem>
  ) : (
    <MenuItem
      hint="入库完成后半分钟内可在此查看汇总"
      title="没有刚完成的入库任务：入库完成后，汇总和失败明细会在这里保留半分钟"
      onSelect={open}
    >
      暂无入库汇总
    </MenuItem>
  );
}

interface HostOnlyItemProps {
  hint: string;
  title: string;
  disabled?: boolean;
  onSelect: () => void;
  /**
   * A plain string and not a node, because the refusal is built from it.
   */
  children: string;
}

/** A tool that changes the library itself, which a partner machine leaves to its host. */
function HostOnlyItem(props: HostOnlyItemProps) {
  const refusal = `协作模式下请在主机操作${props.children}`;
  return useIsPartnerMachine() ? (
    <MenuItem {...props} disabled hint={refusal} title={refusal} />
  ) : (
    <MenuItem {...props} />
  );
}
