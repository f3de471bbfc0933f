import { clsx } from "clsx";
import { CircleAlert, CircleCheck, Info, TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";

const LOOKS = {
  neutral: { Icon: Info, icon: "text-gray-500", box: "bg-sunken" },
  info: { Icon: Info, icon: "text-info", box: "border-info/30 bg-info/6" },
  success: { Icon: CircleCheck, icon: "text-success", box: "border-success/35 bg-success/6" },
  warning: { Icon: TriangleAlert, icon: "text-warning", box: "border-warning/40 bg-warning/8" },
  danger: { Icon: CircleAlert, icon: "text-danger", box: "border-danger/40 bg-danger/6" },
};

type NoticeTone = keyof typeof LOOKS;

interface NoticeProps {
  tone?: NoticeTone;
  title?: ReactNode;
  /** Small buttons at the right end. */
  action?: ReactNode;
  className?: string;
  children?: ReactNode;
}

/** Something that stays true while it is shown. The result of an action is a toast instead. */
export function Notice({ tone = "neutral", title, action, className, children }: NoticeProps) {
  const { Icon, icon, box } = LOOKS[tone];
  return (
    <div role="note" className={clsx("flex items-center gap-3 rounded-lg border px-3 py-2", box, className)}>
      <div className="flex min-w-0 flex-1 gap-2 text-xs text-gray-200">
        <Icon className={clsx("mt-0.5 size-4 shrink-0", icon)} />
        <div className="min-w-0 flex-1 wrap-anywhere">
          {title && <p className="font-semibold">{title}</p>}
          {children}
        </div>
      </div>
      {action && <div className="flex shrink-0 items-center gap-2">{action}</div>}
    </div>
  );
}
