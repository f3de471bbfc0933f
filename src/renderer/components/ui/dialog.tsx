import { submitOnEnter } from "@renderer/lib/keyboard/submit-on-enter";
import { clsx } from "clsx";
import { X } from "lucide-react";
import type { ReactNode } from "react";
import { IconButton } from "./button";
import { Modal, type ModalProps, ModalTitle } from "./modal";
import { CountedAsOpen } from "./open-boxes";

interface BoxProps extends ModalProps {
  title: ReactNode;
  /** Stands at the right of the title. */
  headerActions?: ReactNode;
  /** The buttons, the main one last. They and the title stay in sight while the children scroll. */
  footer?: ReactNode;
  widthPx?: number;
  /** For Enter in a field: what the main button does. Left out while that is disabled. */
  onSubmit?: () => void;
  /** Laid out as a column, without padding; title and footer are indented by `px-5`. */
  children?: ReactNode;
}

/** A box in the middle of the dimmed window. */
export function Dialog({ widthPx = 420, className, ...props }: BoxProps) {
  return (
    <Box
      className={clsx(
        "floating inset-0 m-auto h-fit max-h-[calc(100vh-4rem)] animate-rise-in rounded-xl",
        className,
      )}
      widthPx={widthPx}
      {...props}
    />
  );
}

/** A box at the right edge of the dimmed window, as high as the window. */
export function Drawer({ widthPx = 440, headerActions, className, ...props }: BoxProps) {
  return (
    <Box
      className={clsx("floating inset-y-0 right-0 animate-fade-in rounded-none border-0 border-l", className)}
      widthPx={widthPx}
      headerActions={
        <>
          {headerActions}
          <IconButton icon={X} label="关闭" onClick={props.onClose} />
        </>
      }
      {...props}
    />
  );
}

/** A view that takes the whole window, laid out as a column. Dialogs open above it. */
export function FullWindowLayer({
  label,
  zIndex = 40,
  className,
  children,
  ...props
}: ModalProps & { label: string }) {
  return (
    <Modal
      dimmed={false}
      zIndex={zIndex}
      className={clsx("fixed inset-0 flex flex-col bg-gray-950 outline-none", className)}
      {...props}
    >
      <ModalTitle asChild>
        <span hidden>{label}</span>
      </ModalTitle>
      {children}
    </Modal>
  );
}

function Box({ title, headerActions, footer, widthPx, className, onSubmit, children, ...props }: BoxProps) {
  return (
    <Modal
      startsInField
      onKeyDown={onSubmit && submitOnEnter(onSubmit)}
      className={clsx("fixed flex max-w-[calc(100vw-3rem)] flex-col", className)}
      style={{ width: widthPx }}
      {...props}
    >
      <CountedAsOpen />
      <header className="flex shrink-0 items-center gap-1 px-5 pt-4 pb-2">
        <ModalTitle className="min-w-0 flex-1 py-0.5 text-base font-semibold wrap-anywhere">
          {title}
        </ModalTitle>
        {headerActions}
      </header>
      <div className="flex min-h-0 grow flex-col overflow-y-auto focus-visible:-outline-offset-2">
        {children}
      </div>
      {footer && <footer className="flex shrink-0 items-center justify-end gap-2 p-5">{footer}</footer>}
    </Modal>
  );
}
