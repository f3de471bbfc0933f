/*
 * Shows lists, tabs, chips and notices, with enough rows to make drawing cost visible. `Table` and
 * `ShortList` share one array of 100,000 codes, built once when the module loads. Tab and page
 * live in component state and start afresh on each mount, while one chip's flag goes through
 * `useStoredFlag` and is kept.
 */
import {
  Button,
  type Column,
  CopyButton,
  Folded,
  ListPlaceholder,
  Notice,
  Pager,
  RemovableChip,
  ShortList,
  Table,
  Tabs,
  ToggleChip,
} from "@renderer/components/ui";
import { useStoredFlag } from "@renderer/lib/hooks/use-stored-preference";
import { toastInfo } from "@renderer/stores/toast-store";
import { useState } from "react";
import { Example, type ExampleFamily } from "./example";

export const family: ExampleFamily = { title: "Lists and notices", Examples };

/**
 * Runs from `A_T_DOG_000001` to `A_T_DOG_100000`. Six digits are just enough for the last one, so
 * all codes have the same length. They are also unique, which lets the table use the code itself
 * as its row key.
 */
const CODES = Array.from({ length: 100_000 }, (_, index) => `A_T_DOG_${String(index + 1).padStart(6, "0")}`);

/**
 * A row is a bare code, so `cell` gets the string and, second, its index; the number column adds 1
 * because that index starts at 0. The title column alone sets no `widthPx`, and its long text
 * shows how a cell deals with overflow.
 */
const COLUMNS: Column<string>[] = [
  { header: "货号", widthPx: 160, cell: (code) => code },
  { header: "标题", cell: () => "复古夏日海滩棕榈树印花，适合短袖、帆布袋与抱枕，第三批定稿（已筛选）" },
  { header: "序号", widthPx: 80, align: "right", cell: (_, index) => index + 1 },
  { header: "操作", widthPx: 56, cell: (code) => <CopyButton label="复制货号" text={code} /> },
];

const TABS = [
  { value: "check", label: "检测" },
  { value: "library", label: "风险库" },
];

function Examples() {
  const [tab, setTab] = useState("check");
  // Pages count from 1, not 0; the pager below is given three of them.
  const [page, setPage] = useState(1);
  // The string is the storage key. Renaming it would lose the saved state, and reusing it
  // elsewhere would tie the two flags together.
  const [isUntagged, setUntagged] = useStoredFlag("examples.untagged");

  // The first chip is controlled: a click writes the opposite of the stored flag, and the new
  // value comes back as `pressed`. The second has a fixed `pressed` and no handler, so it only
  // shows the look. `textOf` turns each code into a line of text for `ShortList`, where `Table`
  // uses columns.
  return (
    <>
      <Example name="Table, CopyButton" note="Draws only the rows in view.">
        <Table label="货号" columns={COLUMNS} rows={CODES} rowKey={(code) => code} className="max-h-52" />
      </Example>
      <Example name="ShortList" note="For the findings inside a dialog, however many they are.">
        <ShortList
          label="失败明细"
          rows={CODES}
          textOf={(code) => `${code}：文件不存在`}
          className="w-full"
        />
      </Example>
      <Example name="Tabs, Pager">
        <Tabs label="页面" tabs={TABS} value={tab} onChange={setTab} className="flex-1" />
        <Pager page={page} pageCount={3} onChange={setPage} />
      </Example>
      <Example name="ToggleChip, RemovableChip, useStoredFlag" note="The first is kept in local storage.">
        <ToggleChip pressed={isUntagged} onClick={() => setUntagged(!isUntagged)}>
          未打标
        </ToggleChip>
        <ToggleChip pressed>已下架</ToggleChip>
        <RemovableChip removeLabel="移除标签 小狗" onRemove={() => toastInfo("onRemove")}>
          小狗
        </RemovableChip>
      </Example>
      <Example name="Notice">
        <div className="flex w-full flex-col gap-2">
          <Notice>已识别 12 张图片</Notice>
          <Notice tone="info">更换文件夹不会移动已有图片。</Notice>
          <Notice tone="success" title="已恢复 3 张图片" action={<Button size="sm">去盘点</Button>}>
            盘点之后，它们会回到原来的货号下。
          </Notice>
          <Notice tone="warning">有 2 个文件无法比对。</Notice>
          <Notice tone="danger">图库文件夹不存在。</Notice>
        </div>
      </Example>
      <Example name="Folded" note="For what most people never need.">
        <div className="w-full">
          <Folded summary="高级参数（一般不用改）">自动判定线：0.92</Folded>
        </div>
      </Example>
      <Example name="ListPlaceholder" note="Also for a list that is loading or has failed.">
        <div className="w-full">
          <ListPlaceholder title="还没有标签">给任意图片贴第一个标签，它就会出现在这里。</ListPlaceholder>
        </div>
      </Example>
    </>
  );
}
