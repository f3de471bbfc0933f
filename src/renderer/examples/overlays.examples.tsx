import {
  Button,
  ConfirmDialog,
  Dialog,
  IconButton,
  Menu,
  MenuItem,
  Popover,
  Tooltip,
} from "@renderer/components/ui";
import { Ellipsis } from "lucide-react";
import { useState } from "react";
import { Example, type ExampleFamily } from "./example";

export const family: ExampleFamily = { title: "Dialogs, menus and tooltips", Examples };

const PLACEMENTS = ["top", "bottom", "left", "right"] as const;

function Examples() {
  const [shown, setShown] = useState<"dialog" | "confirm" | null>(null);
  const close = () => setShown(null);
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
      <Example name="Dialog">
        <Button onClick={() => setShown("dialog")}>打开对话框</Button>
        <Dialog open={shown === "dialog"} title="对话框" onClose={close}>
          <p className="px-5 pb-5 text-gray-400">按 Esc 或点击外部关闭。</p>
        </Dialog>
      </Example>
      <Example name="Menu, MenuItem, Popover">
        <Menu trigger={<IconButton icon={Ellipsis} label="更多操作" />}>
          <MenuItem>重命名</MenuItem>
          <MenuItem disabled>合并到…</MenuItem>
          <MenuItem danger>删除</MenuItem>
        </Menu>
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
