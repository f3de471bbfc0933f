import { Button, Menu, MenuItem } from "@renderer/components/ui";
import { EXPORT_GROUP_META } from "@shared/infringement-groups";
import type { InfringementResultItem } from "@shared/types";
import { useMemo, useState } from "react";
import type { ResultActions } from "./actions";
import { byExportGroup, EXPORT_GROUP_ORDER, withHashes } from "./rules";
import type { Selection } from "./use-selection";

interface ExportButtonsProps {
  items: InfringementResultItem[];
  filtered: InfringementResultItem[];
  selection: Selection;
  actions: ResultActions;
  onCloseScreen: () => void;
}

export function ExportButtons({ items, filtered, selection, actions, onCloseScreen }: ExportButtonsProps) {
  const { onExport, onExportImages } = actions;
  const [isByGroup, setByGroup] = useState(true);
  const groups = useMemo(() => byExportGroup(items), [items]);
  const selected = withHashes(items, selection.shas);

  const imagesEntry = (name: string, images: InfringementResultItem[]) => (
    <MenuItem
      onSelect={() => onExportImages(images, isByGroup)}
    >{`${name} ${images.length} 张 → 图片`}</MenuItem>
  );

  return (
    <>
      <Button
        size="sm"
        variant="primary"
        title="复制所有「可上架」图片到文件夹，可直接进入上架流程"
        disabled={groups.ready.length === 0}
        onClick={() => onExportImages(groups.ready, false)}
      >
        {`导出可上架图（${groups.ready.length}）`}
      </Button>
      <Menu trigger={<Button size="sm">导出 ▾</Button>} onEscapeKeyDown={onCloseScreen}>
        <div className="w-64 text-xs">
          <MenuItem
            onSelect={() => onExport("csv", items)}
          >{`全部导出为 CSV（${items.length} 张）`}</MenuItem>
          <MenuItem onSelect={() => onExport("json", items)}>全部导出为 JSON</MenuItem>
          {selected.length > 0 && (
            <div className="mt-1 border-t pt-1">
              <MenuItem
                onSelect={() => onExport("csv", selected)}
              >{`选中 ${selected.length} 张导出为 CSV`}</MenuItem>
              <MenuItem
                onSelect={() => onExport("json", selected)}
              >{`选中 ${selected.length} 张导出为 JSON`}</MenuItem>
            </div>
          )}
          <LayoutSwitch isByGroup={isByGroup} onChange={setByGroup} />
          {EXPORT_GROUP_ORDER.map((group) => (
            <MenuItem
              key={group}
              disabled={groups[group].length === 0}
              onSelect={() => onExportImages(groups[group], false)}
            >
              {`${EXPORT_GROUP_META[group].label} ${groups[group].length} 张 → 图片`}
            </MenuItem>
          ))}
          {imagesEntry("当前筛选", filtered)}
          {selected.length > 0 && imagesEntry("选中", selected)}
          {imagesEntry("全部", items)}
          <p className="mt-1 border-t px-2 py-1.5 text-2xs text-gray-500">
            CSV 每条命中拆一行，便于 Excel 筛选；JSON 含云端返回的全部内容；图片按原文件复制不压缩。
          </p>
        </div>
      </Menu>
    </>
  );
}

function LayoutSwitch({
  isByGroup,
  onChange,
}: {
  isByGroup: boolean;
  onChange: (isByGroup: boolean) => void;
}) {
  return (
    <div className="mt-1 flex items-center justify-between border-t pt-1 pl-2">
      <span className="text-gray-500">导出图片文件</span>
      <MenuItem
        title="开：按 可上架/建议抽查/不建议上架/未检测 分子文件夹；关：全部平铺在同一层"
        onClick={(event) => {
          // So that the menu stays open.
          event.preventDefault();
          onChange(!isByGroup);
        }}
      >
        <span className="text-accent">{isByGroup ? "按分组分夹 ✓" : "平铺"}</span>
      </MenuItem>
    </div>
  );
}
