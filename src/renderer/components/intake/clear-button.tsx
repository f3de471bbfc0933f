/*
 * Puts a confirmation between the click and the clearing: the button only opens the dialog, and
 * the caller's `onClick` runs from the dialog's confirm action alone.
 */
import { Button, ConfirmDialog } from "@renderer/components/ui";
import { useState } from "react";

interface ClearButtonProps {
  /** Called once the user has confirmed. */
  onClick: () => void;
  title?: string;
  disabled?: boolean;
  confirmMessage?: string;
}

export function ClearButton({
  onClick,
  title = "清空",
  disabled,
  confirmMessage = "确认清空当前图片列表？暂存的图片副本将被删除（原始文件不受影响）。",
}: ClearButtonProps) {
  const [confirming, setConfirming] = useState(false);
  // Asks for the dialog to close before calling out, so that does not depend on what `onClick`
  // does.
  const confirm = () => {
    setConfirming(false);
    onClick();
  };

  return (
    <>
      <Button size="sm" title={title} disabled={disabled} onClick={() => setConfirming(true)}>
        清空
      </Button>
      <ConfirmDialog
        open={confirming}
        title={title}
        confirmText="清空"
        danger
        onConfirm={confirm}
        onCancel={() => setConfirming(false)}
      >
        {confirmMessage}
      </ConfirmDialog>
    </>
  );
}
