/*
 * Shows what opens above the page: dialogs, a drawer, a full-window layer, menus, popovers and
 * tooltips. One state value in `Examples` says which of the four large overlays is open, and the
 * smaller ones manage opening through their triggers. `Review` fills the full-window layer and
 * adds shortcuts and a dialog of its own, so that layers can be seen stacked.
 */
import { TopBar } from "@renderer/components/top-bar";
import {
  Button,
  ConfirmDialog,
  ContextMenu,
  Dialog,
  Drawer,
  FullWindowLayer,
  IconButton,
  Menu,
  MenuItem,
  Popover,
  TextField,
  Tooltip,
} from "@renderer/components/ui";
import { useShortcuts } from "@renderer/lib/keyboard/use-shortcuts";
import { Ellipsis, Pencil } from "lucide-react";
import { useState } from "react";
import { Example, type ExampleFamily } from "./example";

export const family: ExampleFamily = { title: "Dialogs, menus and tooltips", Examples };

/**
 * `as const` keeps the four words as literals, so they fit the `placement` prop and do not widen
 * to `string`.
 */
const PLACEMENTS = ["top", "bottom", "left", "right"] as const;

function Examples() {
  // A single value instead of four booleans means that two of these overlays cannot be open
  // together; null means none is.
  const [shown, setShown] = useState<"dialog" | "confirm" | "drawer" | "layer" | null>(null);
  // Serves as confirm, cancel and close alike, since the examples have nothing to carry out beyond
  // hiding the overlay.
  const close = () => setShown(null);
  // The overlays stay in the tree and are switched through `open`. The dialog's line is repeated
  // 40 times, and `whitespace-pre-line` keeps the line breaks, so the body grows tall enough to
  // scroll under a fixed title and footer.
  return (
    <>
      <Example name="ConfirmDialog" note="Answers no keys.">
        <Button onClick={() => setShown("confirm")}>删除标签…</Button>
        <ConfirmDialog
          open={shown === "confirm"}
          title="删除标签"
          confirmText="删除"
          danger
          onConfirm={close}
          onCancel={close}
        >
          将从 128 张图片上移除「小狗」，图片本身不受影响。
        </ConfirmDialog>
      </Example>
      <Example name="Dialog, Drawer" note="The body scrolls; title and buttons stay.">
        <Button onClick={() => setShown("dialog")}>打开对话框</Button>
        <Dialog
          open={shown === "dialog"}
          title="对话框"
          footer={<Button onClick={close}>知道了</Button>}
          onClose={close}
        >
          <p className="px-5 whitespace-pre-line text-gray-400">{"按 Esc 或点击外部关闭。\n".repeat(40)}</p>
        </Dialog>
        <Button onClick={() => setShown("drawer")}>打开抽屉</Button>
        <Drawer open={shown === "drawer"} title="抽屉" onClose={close}>
          <p className="px-5 text-gray-400">从窗口右侧打开。</p>
        </Drawer>
      </Example>
      <Example name="FullWindowLayer, OwnLayer, useShortcuts" note="Keys act in the topmost layer only.">
        <Button onClick={() => setShown("layer")}>全屏审核</Button>
        <FullWindowLayer open={shown === "layer"} label="全屏审核" onClose={close}>
          <Review />
        </FullWindowLayer>
      </Example>
      <Example name="Menu, MenuItem, ContextMenu, Popover">
        <Menu trigger={<IconButton icon={Ellipsis} label="更多操作" />}>
          <MenuItem>重命名</MenuItem>
          <MenuItem disabled>合并到…</MenuItem>
          <MenuItem danger>删除</MenuItem>
        </Menu>
        <ContextMenu items={[{ icon: Pencil, label: "编辑", onSelect() {} }]}>
          <Button>右键点击</Button>
        </ContextMenu>
        <Popover trigger={<Button>被跳过的文件</Button>} className="p-3 text-xs">
          notes.txt（格式不支持）
        </Popover>
      </Example>
      <Example name="Tooltip">
        {PLACEMENTS.map((placement) => (
          <Tooltip key={placement} placement={placement} text={"第一行提示\n第二行提示"}>
            <Button>{placement}</Button>
          </Tooltip>
        ))}
      </Example>
    </>
  );
}

function Review() {
  // Changed by the shortcuts alone, so the number on screen shows whether a key press arrived.
  const [excluded, setExcluded] = useState(0);
  // Opens a dialog above the full-window layer. While it is the topmost layer, the shortcuts of
  // the review beneath should rest.
  const [isAsking, setAsking] = useState(false);
  // Both handlers read `excluded` from the current render, so the hook has to work with the newest
  // map; with the first one, pressing E twice would stop at 1. `Math.max` holds the floor: undoing
  // at 0 gives max(0, -1), which is 0.
  useShortcuts({ e: () => setExcluded(excluded + 1), "mod+z": () => setExcluded(Math.max(0, excluded - 1)) });

  return (
    <>
      <TopBar left="全屏审核" right={<Button onClick={() => setAsking(true)}>帮助</Button>} />
      <div className="flex w-80 flex-col gap-3 p-6">
        <p>已排除 {excluded} 张</p>
        <TextField aria-label="审核备注" />
      </div>
      <Dialog open={isAsking} title="按键" onClose={() => setAsking(false)}>
        <p className="px-5 pb-5 text-gray-400">E 排除，Ctrl+Z 撤销，Esc 返回。</p>
      </Dialog>
    </>
  );
}
