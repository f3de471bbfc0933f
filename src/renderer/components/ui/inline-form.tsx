import type { ReactNode } from "react";
import { Button } from "./button";

interface InlineFormProps {
  className?: string;
  onSubmit: () => void;
  onCancel?: () => void;
  children: ReactNode;
}

/** Enter submits and Escape cancels, except while an input method is composing: the keys are then its own. */
export function InlineForm({ className, onSubmit, onCancel, children }: InlineFormProps) {
  return (
    <form
      className={className}
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit();
      }}
      onKeyDown={(event) => {
        if (event.key !== "Escape" || event.nativeEvent.isComposing || !onCancel) return;
        event.preventDefault();
        onCancel();
      }}
    >
      {children}
    </form>
  );
}

interface FormButtonsProps {
  submitText?: string;
  canSubmit?: boolean;
  onCancel: () => void;
}

export function FormButtons({ submitText = "保存", canSubmit = true, onCancel }: FormButtonsProps) {
  return (
    <>
      <Button type="submit" size="sm" variant="primary" disabled={!canSubmit}>
        {submitText}
      </Button>
      <Button size="sm" onClick={onCancel}>
        取消
      </Button>
    </>
  );
}
