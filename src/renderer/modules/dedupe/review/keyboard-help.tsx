import { Button, Dialog } from "@renderer/components/ui";
import { REDO_KEYS, UNDO_KEYS } from "@renderer/lib/keyboard/key-names";
import { useReviewStore } from "../store/review-store";
import { useReviewKeyboard } from "./use-review-keyboard";

/** A row without a description is a heading. */
const SHORTCUTS: [keys: string, description: string][] = [
  ["Enter / F", "进入当前组全屏审核"],
  ["A", "当前组全部保留"],
  ["← / →", "上一个 / 下一个组"],
  [UNDO_KEYS, "撤销"],
  [REDO_KEYS, "重做"],
  ["?", "打开快捷键面板"],
  ["Esc", "关闭面板 / 返回列表态"],
  ["— 全屏（自去重）—", ""],
  ["1-9", "保留 / 取消保留对应图片"],
  ["K", "看大图时，保留当前图片"],
  ["X", "看大图时，排除当前图片"],
  ["A", "全部保留"],
  ["Enter", "确认本组（未决策项排除）并下一组"],
  ["— 全屏（图库去重）—", ""],
  ["Enter", "保留新图并下一组"],
  ["E", "排除新图并下一组"],
];

interface KeyboardHelpProps {
  open: boolean;
  /** The list's keys can then be tried while the help is open. */
  isReviewShown: boolean;
  onClose: () => void;
}

export function KeyboardHelp({ open, isReviewShown, onClose }: KeyboardHelpProps) {
  const isList = useReviewStore(({ reviewMode }) => reviewMode === "list");
  return (
    <Dialog
      open={open && isList}
      title="快捷键"
      widthPx={440}
      footer={<Button onClick={onClose}>关闭</Button>}
      onClose={onClose}
    >
      <ShortcutRows areLive={isReviewShown} />
    </Dialog>
  );
}

function ShortcutRows({ areLive }: { areLive: boolean }) {
  useReviewKeyboard(areLive);
  return SHORTCUTS.map(([keys, description]) =>
    description ? (
      <p key={keys + description} className="flex items-center justify-between px-5 py-0.5">
        {description}
        <kbd className="rounded border border-gray-700 bg-sunken px-1.5 font-mono text-xs">{keys}</kbd>
      </p>
    ) : (
      <h3 key={keys} className="mx-5 mt-1.5 border-t pt-1.5 text-center text-2xs text-gray-500">
        {keys}
      </h3>
    ),
  );
}
