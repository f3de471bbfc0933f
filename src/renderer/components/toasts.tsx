import { useToastLiftPx } from "@renderer/components/pinned-bar";
import { IconButton, useIsBoxOpen } from "@renderer/components/ui";
import { pauseToast, resumeToast, type ToastItem, useToastStore } from "@renderer/stores/toast-store";
import { clsx } from "clsx";
import { CircleAlert, CircleCheck, Copy, Info, X } from "lucide-react";

const LOOKS = {
  error: { Icon: CircleAlert, icon: "text-danger", box: "border-danger/40 bg-danger/6" },
  success: { Icon: CircleCheck, icon: "text-success", box: "border-success/35 bg-success/6" },
  info: { Icon: Info, icon: "text-gray-400", box: "dark:border-gray-700" },
};

export function Toasts() {
  const toasts = useToastStore((state) => state.toasts);
  const liftPx = useToastLiftPx();
  // Dialogs and drawers have their buttons at the lower right, and an error stays until it is dismissed.
  const isAside = useIsBoxOpen();
  return (
    // As a live region it also stays readable for assistive technology while a dialog hides the rest.
    <div
      aria-live="polite"
      style={{ marginBottom: isAside ? 0 : liftPx }}
      className={clsx(
        "pointer-events-none fixed bottom-4 z-300 flex flex-col gap-2",
        isAside ? "left-4 w-68" : "right-4 w-80",
      )}
    >
      {toasts.map((toast) => (
        <Toast key={toast.id} toast={toast} />
      ))}
    </div>
  );
}

function Toast({ toast: { id, kind, message } }: { toast: ToastItem }) {
  const { Icon, icon, box } = LOOKS[kind];
  const close = () => useToastStore.getState().remove(id);
  const copy = async () => {
    try {
      await navigator.clipboard.writeText(message);
    } catch {
      // The text can still be selected in the notification center.
    }
    close();
  };

  return (
    <div
      role={kind === "error" ? "alert" : "status"}
      className="pointer-events-auto animate-rise-in rounded-lg bg-raised shadow-floating"
      onPointerEnter={() => pauseToast(id)}
      onPointerLeave={() => resumeToast(id)}
    >
      <div className={clsx("flex items-start rounded-lg border py-2 pr-2 pl-3", box)}>
        <Icon className={clsx("mt-1 size-4 shrink-0", icon)} />
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard has the close button */}
        <p
          className="max-h-40 min-w-0 flex-1 overflow-y-auto px-2 py-px whitespace-pre-line wrap-anywhere"
          onClick={close}
        >
          {message}
        </p>
        <IconButton icon={Copy} size="xs" label="复制这段提示" onClick={copy} />
        <IconButton icon={X} size="xs" label="关闭提示" title="关闭" onClick={close} />
      </div>
    </div>
  );
}
