import { ModuleIcon } from "@renderer/components/module-icon";
import { NotificationCenter } from "@renderer/components/notification-center";
import { TaskProgressCompact, TaskProgressList } from "@renderer/components/tasks";
import { IconButton, Tooltip } from "@renderer/components/ui";
import { useStoredFlag } from "@renderer/lib/hooks/use-stored-preference";
import { openFeedback, openManual } from "@renderer/lib/navigation/external-links";
import { navigate } from "@renderer/lib/navigation/navigation";
import { runningTaskCount } from "@renderer/stores/task-core";
import { useTaskStore } from "@renderer/stores/task-store";
import type { IconName } from "@shared/module";
import { clsx } from "clsx";
import { ArrowLeftToLine, ArrowRightToLine } from "lucide-react";
import { SidebarButton } from "./sidebar-button";
import { SidebarNav } from "./sidebar-nav";

const LINKS: { icon: IconName; text: string; open: () => unknown }[] = [
  { icon: "feedback", text: "问题反馈", open: openFeedback },
  { icon: "manual", text: "使用手册", open: openManual },
  { icon: "settings", text: "设置", open: () => navigate("settings") },
  // The window has no address bar to type this into.
  ...(import.meta.env.MODE === "development"
    ? [{ icon: "gallery" as const, text: "Shared widgets", open: () => location.assign("#/examples") }]
    : []),
];

export function Sidebar() {
  const [collapsed, setCollapsed] = useStoredFlag("app.sidebarCollapsed");

  return (
    <aside className={clsx("flex shrink-0 flex-col border-r bg-sunken", collapsed ? "w-14" : "w-48")}>
      <SidebarHeader collapsed={collapsed} onToggle={() => setCollapsed(!collapsed)} />
      <SidebarNav collapsed={collapsed} />
      {collapsed ? <TaskProgressCompact /> : <RunningTasks />}
      <footer className="flex shrink-0 flex-col gap-0.5 border-t p-2">
        <NotificationCenter compact={collapsed} />
        {LINKS.map(({ icon, text, open }) => (
          <SidebarButton
            key={icon}
            icon={<ModuleIcon icon={icon} />}
            text={text}
            title={text}
            compact={collapsed}
            onClick={open}
          />
        ))}
      </footer>
    </aside>
  );
}

function SidebarHeader({ collapsed, onToggle }: { collapsed: boolean; onToggle: () => void }) {
  const label = collapsed ? "展开导航" : "折叠导航";
  return (
    <header className="flex h-12 shrink-0 items-center px-2">
      {!collapsed && <span className="flex-1 truncate pl-3 font-semibold select-none">Gravomi</span>}
      <Tooltip text={label} placement={collapsed ? "bottom" : "right"}>
        <IconButton
          icon={collapsed ? ArrowRightToLine : ArrowLeftToLine}
          label={label}
          title=""
          size="md"
          className={clsx(collapsed && "min-w-10")}
          onClick={onToggle}
        />
      </Tooltip>
    </header>
  );
}

function RunningTasks() {
  const count = useTaskStore((state) => runningTaskCount(state.tasks));
  if (count === 0) return null;
  return (
    // In a low window the tasks give way to the navigation, down to a strip that scrolls.
    <section
      aria-label="任务进度"
      className="flex max-h-[36vh] min-h-18 shrink-[1000] flex-col border-t pt-1 low:pt-0"
    >
      <h2 className="px-5 py-1 text-2xs font-medium text-gray-500">{count} 个任务运行中</h2>
      <TaskProgressList className="p-2 pt-1 low:pt-0 low:pb-1" />
    </section>
  );
}
