/*
 * Shows a bell with the number of unseen notifications and, on a click, a dialog with their
 * history. The entries and the count live in the toast store, while the components keep only
 * whether the panel and its confirmation are open. Opening marks the entries as seen, which resets
 * the badge. The panel is mounted only while open, so a confirmation left pending does not return
 * with the next opening.
 */
import { SidebarButton } from "@renderer/components/frame/sidebar-button";
import { Button, ConfirmDialog, CountBadge, Dialog } from "@renderer/components/ui";
import {
  HISTORY_CAP,
  type NotificationEntry,
  unseenCount,
  useToastStore,
} from "@renderer/stores/toast-store";
import { clsx } from "clsx";
import { Bell } from "lucide-react";
import { useState } from "react";

export function NotificationCenter({ compact = false }: { compact?: boolean }) {
  const [open, setOpen] = useState(false);
  const unseen = useToastStore(unseenCount);
  const show = () => {
    // Marking happens on opening; closing the panel marks nothing. `getState` serves here because
    // a handler needs the store only at the moment of the click, not a subscription.
    useToastStore.getState().markSeen();
    setOpen(true);
  };

  return (
    <>
      <SidebarButton
        icon={
          <>
            <Bell className="size-4" />
            <CountBadge count={unseen} className="absolute -top-1.5 left-2" />
          </>
        }
        text="通知"
        title="通知中心：回看历史提示与错误"
        compact={compact}
        active={open}
        onClick={show}
      />
      {open && <NotificationPanel onClose={() => setOpen(false)} />}
    </>
  );
}

function NotificationPanel({ onClose }: { onClose: () => void }) {
  const history = useToastStore((state) => state.history);
  const [confirming, setConfirming] = useState(false);
  // Closes only the confirmation. The panel stays open and, with the history now empty, shows its
  // empty text and drops the clear button.
  const clear = () => {
    useToastStore.getState().clearHistory();
    setConfirming(false);
  };

  const actions = (
    <div className="-mr-2.5 flex gap-1">
      {history.length > 0 && (
        <Button variant="ghost" size="sm" onClick={() => setConfirming(true)}>
          清空
        </Button>
      )}
      <Button variant="ghost" size="sm" onClick={onClose}>
        关闭
      </Button>
    </div>
  );

  return (
    <Dialog open title="通知中心" headerActions={actions} widthPx={480} onClose={onClose}>
      {history.length === 0 ? (
        <p className="px-5 py-12 text-center text-gray-500">暂无通知。操作结果与错误提示会在这里留档。</p>
      ) : (
        <ul className="overflow-y-auto px-5 pb-2 focus-visible:-outline-offset-2">
          {history.map((entry) => (
            <HistoryRow key={entry.id} entry={entry} />
          ))}
        </ul>
      )}
      <p className="shrink-0 border-t px-5 py-3 text-2xs text-gray-500">
        保留最近 {HISTORY_CAP} 条；更早和更详细的记录请到 设置 → 帮助与关于 导出日志。
      </p>
      <ConfirmDialog
        open={confirming}
        title="清空通知历史？"
        confirmText="清空"
        danger
        zIndex={60}
        onConfirm={clear}
        onCancel={() => setConfirming(false)}
      >
        将清除全部 {history.length} 条通知记录，且无法恢复。
        {"完整错误信息仍可通过「设置 → 帮助与关于」导出日志查看。"}
      </ConfirmDialog>
    </Dialog>
  );
}

/**
 * Looked up by an entry's `kind`. `HistoryRow` destructures the result without a fallback, so a
 * new kind needs a row here.
 */
const DOTS = {
  error: { title: "错误", color: "bg-danger" },
  success: { title: "成功", color: "bg-success" },
  info: { title: "提示", color: "bg-gray-500" },
};

/**
 * The history can be long, so `content-visibility: auto` lets the browser skip layout and painting
 * for rows out of view. Such a row counts as 22px high until it has been rendered once; after that
 * the browser uses its last real height, which keeps the scrollbar steady.
 */
function HistoryRow({ entry: { kind, message, at } }: { entry: NotificationEntry }) {
  const { title, color } = DOTS[kind];
  return (
    <li className="flex items-start gap-3 py-2 [contain-intrinsic-height:auto_22px] [content-visibility:auto]">
      <span
        role="img"
        aria-label={title}
        title={title}
        className={clsx("mt-2 size-1.5 shrink-0 rounded-full", color)}
      />
      <p className="min-w-0 flex-1 whitespace-pre-line wrap-anywhere">{message}</p>
      <time className="mt-1 text-2xs text-gray-500 tabular-nums">{at}</time>
    </li>
  );
}
