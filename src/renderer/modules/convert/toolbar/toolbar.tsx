/*
 * Lays out the editor's tools in one wrapping row and connects them to the boards, the preferences
 * and the assisting tools. The toolbar keeps no board state: a press calls an action from the
 * props, and the new selection, history or preference comes back with the next render. Simple mode
 * only hides buttons; it changes nothing on the boards. The sole state held here is whether the
 * question before leaving is open.
 */
import { Button, ConfirmDialog, SegmentedControl, Select } from "@renderer/components/ui";
import { MOD_KEY, REDO_KEYS, UNDO_KEYS } from "@renderer/lib/keyboard/key-names";
import type { BoardOp, PixelSize } from "@shared/types";
import { type ReactNode, useState } from "react";
import type { Cutout } from "../assist/use-cutout";
import type { PointPick } from "../assist/use-point-pick";
import { applyOp } from "../boards/operations";
import type { Background } from "../boards/use-background";
import type { Boards } from "../boards/use-boards";
import { MAX_COLS } from "../preferences";
import { ShapePopover } from "../shapes/shape-popover";
import type { ShapeTool } from "../shapes/use-shape";
import type { Tools } from "../use-tools";
import { AlignPopover } from "./align-popover";
import { BackgroundColor, CutoutButton, PointPickButton } from "./image-controls";
import { RotationSteps, ScaleSteps } from "./step-controls";
import { ToolButton } from "./tool-button";

/**
 * The values are what `toolbarMode` stores, and `isExpert` compares with one of them. `as const`
 * keeps them literal types instead of plain strings.
 */
const MODES = [
  { value: "simple", label: "简单", title: "简单模式：只显示常用操作" },
  { value: "expert", label: "专家", title: "专家模式：显示全部工具（多出拉伸填满/对齐/形状/翻转）" },
] as const;

const RESET_TITLE = "重置选中画板：恢复 cover 布局、清除缩放/旋转/翻转/偏移与异形形状（不清除底色）";

interface ConvertToolbarProps {
  target: PixelSize;
  boards: Boards;
  tools: Tools;
  background: Background;
  shape: ShapeTool;
  pick: PointPick;
  cutout: Cutout;
  /**
   * Concerns the exit button alone; the other tools do not look at it.
   */
  canExit: boolean;
  onExit: () => void;
}

export function ConvertToolbar(props: ConvertToolbarProps) {
  const { target, boards, tools, background, shape, pick, cutout, canExit, onExit } = props;
  const isExpert = tools.prefs.toolbarMode === "expert";
  // Holds for the operations and the background colour. The point pick and cutout buttons decide
  // for themselves whether they can be pressed, and the step controls and popovers check the
  // selection on their own.
  const disabled = boards.selected.size === 0;
  // Makes a button for an operation that needs nothing but the target size. `op` serves twice: it
  // tells `applyOp` what to do with each selected board, and it is the label under which
  // `withSelected` gets the change. Without a title the button shows its label only, as with
  // "拉伸填满".
  const operation = (op: BoardOp, label: string, title?: string) => (
    <ToolButton
      title={title}
      disabled={disabled}
      onClick={() => boards.actions.withSelected((item) => applyOp(item, op, target), op)}
    >
      {label}
    </ToolButton>
  );

  return (
    <section aria-label="画板工具" className="shrink-0 border-b px-6 py-1.5 text-xs">
      <div className="flex flex-wrap items-center gap-x-2 gap-y-1 overflow-x-clip">
        <SegmentedControl
          label="工具栏模式"
          options={MODES}
          value={tools.prefs.toolbarMode}
          onChange={(toolbarMode) => tools.setPrefs({ toolbarMode })}
        />
        <SelectionAndHistory boards={boards} />
        <Group>
          {operation("cover", "Cover", "等比缩放到铺满裁剪框")}
          {operation("contain", "Contain", "等比缩放到完整放入裁剪框")}
          {isExpert && operation("stretch", "拉伸填满")}
          <PointPickButton pick={pick} />
        </Group>
        {isExpert && (
          <Group>
            <AlignPopover boards={boards} target={target} />
            <ShapePopover shape={shape} boards={boards} />
          </Group>
        )}
        <Group>
          <ScaleSteps boards={boards} target={target} tools={tools} />
        </Group>
        <Group>
          <RotationSteps boards={boards} tools={tools} />
          {isExpert && operation("flip-h", "⟲ 水平翻转", "水平翻转")}
          {isExpert && operation("flip-v", "⟳ 垂直翻转", "垂直翻转")}
        </Group>
        <Group>
          <BackgroundColor background={background} disabled={disabled} />
          <CutoutButton cutout={cutout} />
        </Group>
        <Group>{operation("reset", "重置", RESET_TITLE)}</Group>
        <div className="ml-auto flex items-center gap-2">
          <ColumnChoice tools={tools} />
          <ExitButton disabled={!canExit} onExit={onExit} />
        </div>
      </div>
    </section>
  );
}

/** The separator lies in the gap before it, so at the start of a line it is cut off. */
function Group({ children }: { children: ReactNode }) {
  // The line sits 0.25rem to the left, in the middle of the row's 0.5rem gap. It is cut off at the
  // start of a line by `overflow-x-clip` on the toolbar's row, so without that class each wrapped
  // line would begin with a separator.
  return (
    <div className="relative flex items-center gap-0.5 before:absolute before:-left-1 before:h-4 before:border-l">
      {children}
    </div>
  );
}

/**
 * Shown in both modes. The actions are given to `onClick` directly and so receive the click event
 * as their first argument; one that gains a parameter needs a wrapper here.
 */
function SelectionAndHistory({ boards: { items, selected, canUndo, canRedo, actions } }: { boards: Boards }) {
  return (
    <>
      <Group>
        <span
          title={`工具栏的操作与导出只作用于选中的画板；按住 Shift 或 ${MOD_KEY} 点击可多选`}
          className={`px-1 tabular-nums ${selected.size > 0 ? "font-medium text-accent" : "text-gray-500"}`}
        >
          {`已选 ${selected.size} / ${items.length}`}
        </span>
        <ToolButton onClick={actions.selectAll}>全选</ToolButton>
        <ToolButton onClick={actions.selectInvert}>反选</ToolButton>
        <ToolButton onClick={actions.selectNone}>清空</ToolButton>
      </Group>
      <Group>
        <ToolButton title={UNDO_KEYS} disabled={!canUndo} onClick={actions.undo}>
          ↶ 撤销
        </ToolButton>
        <ToolButton title={REDO_KEYS} disabled={!canRedo} onClick={actions.redo}>
          ↷ 重做
        </ToolButton>
      </Group>
    </>
  );
}

/**
 * The options count from 1 to `MAX_COLS`, as the index starts at 0. They have no `value`, so the
 * select reports their text, and "3" must become the number 3 before it is stored.
 */
function ColumnChoice({ tools: { prefs, setPrefs } }: { tools: Tools }) {
  return (
    // No label: a click on it would give the list the arrow keys.
    <span className="flex items-center gap-1 text-gray-400">
      列数
      <Select
        size="sm"
        aria-label="列数"
        value={prefs.cols}
        onChange={({ target }) => setPrefs({ cols: Number(target.value) })}
      >
        {Array.from({ length: MAX_COLS }, (_, index) => index + 1).map((cols) => (
          <option key={cols}>{cols}</option>
        ))}
      </Select>
    </span>
  );
}

/**
 * A press only opens the question. `onExit` runs when it is confirmed, because leaving discards
 * the arrangement together with its undo history.
 */
function ExitButton({ disabled, onExit }: { disabled: boolean; onExit: () => void }) {
  const [confirming, setConfirming] = useState(false);
  return (
    <>
      <Button
        size="sm"
        className="px-2 text-danger"
        title="退出编辑并丢弃编排，回到待处理图片列表（保留预览便于再次进入）"
        disabled={disabled}
        onClick={() => setConfirming(true)}
      >
        退出编辑
      </Button>
      <ConfirmDialog
        open={confirming}
        title="退出编辑"
        confirmText="退出编辑"
        danger
        onConfirm={onExit}
        onCancel={() => setConfirming(false)}
      >
        确认退出编辑？当前的编排与撤销历史将被丢弃（预览列表保留，可重新进入编辑）。
      </ConfirmDialog>
    </>
  );
}
