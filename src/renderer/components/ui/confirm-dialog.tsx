import type { ReactNode } from "react";
import { Button } from "./button";
import { Dialog } from "./dialog";

interface ConfirmDialogProps {
  open: boolean;
  title: string;
  confirmText?: string;
  danger?: boolean;
  /** 60 or 100 above a drawer, another dialog or a full-screen view. */
  zIndex?: number;
  onConfirm: () => void;
  onCancel: () => void;
  children?: ReactNode;
}

/** A question that no stray key answers: Escape does nothing, nor does Enter until Tab has reached a button. */
export function ConfirmDialog({
  open,
  title,
  confirmText = "确认",
  danger = false,
  zIndex,
  onConfirm,
  onCancel,
  children,
}: ConfirmDialogProps) {
  const buttons = (
    <>
      <Button className="min-w-16" onClick={onCancel}>
        取消
      </Button>
      <Button className="min-w-16" variant={danger ? "danger" : "primary"} onClick={onConfirm}>
        {confirmText}
      </Button>
    </>
  );

  return (
    <Dialog
      open={open}
      title={title}
      footer={buttons}
      zIndex={zIndex}
      onClose={onCancel}
      closeOnEscape={false}
    >
      {children && <div className="px-5 text-gray-400 wrap-anywhere">{children}</div>}
    </Dialog>
  );
}
