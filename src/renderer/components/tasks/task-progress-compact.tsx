/*
 * Shows the running tasks as one small button and opens the full list beside it on hover, focus or
 * click. The section's pointer and focus handlers share one open state from `useDelayedOpen`. The
 * indicator is rendered only while something runs, so an open panel goes with it when the last
 * task ends.
 */
import { CountBadge, IconButton, ProgressBar } from "@renderer/components/ui";
import { useDelayedOpen } from "@renderer/lib/hooks/use-delayed-open";
import { percentDone, runningTasks, type TrackedTask } from "@renderer/stores/task-core";
import { useTaskStore } from "@renderer/stores/task-store";
import { X } from "lucide-react";
import { type FocusEvent, useEffect, useRef } from "react";
import { TaskProgressList } from "./task-progress-list";

/**
 * Applies to the pointer alone; focus and click open the panel without a delay.
 */
const HOVER_DELAY_MS = 120;

/** All running tasks as one figure, for the collapsed sidebar; the list opens to its right. */
export function TaskProgressCompact() {
  const running = runningTasks(useTaskStore((state) => state.tasks));
  // Compared with 0 because a bare `running.length &&` would render the text 0.
  return running.length > 0 && <Indicator running={running} />;
}

function Indicator({ running }: { running: TrackedTask[] }) {
  const { open, openAfter, openNow, close } = useDelayedOpen();
  const button = useRef<HTMLButtonElement>(null);
  // Null means there is no figure to give: the button then says 运行中 and its label leaves out the
  // total.
  const percent = percentDone(running);
  const title = `${running.length} 个任务运行中`;
  // React's focus and blur events bubble, so moves between the button and the panel reach the
  // section too. They do not count as crossing, which also keeps the panel from opening anew when
  // `dismiss` returns the focus to the button. A null `relatedTarget` counts as outside.
  const crossesEdge = (event: FocusEvent) => !event.currentTarget.contains(event.relatedTarget);

  return (
    <section
      aria-label="任务进度"
      className="relative shrink-0 border-t p-2"
      onPointerEnter={() => openAfter(HOVER_DELAY_MS)}
      onPointerLeave={close}
      onFocus={(event) => crossesEdge(event) && openNow()}
      onBlur={(event) => crossesEdge(event) && close()}
    >
      <button
        ref={button}
        type="button"
        aria-label={percent === null ? title : `${title}，总进度 ${percent}%`}
        aria-expanded={open}
        className="relative flex h-10 w-10 flex-col items-center justify-center gap-1 rounded-md text-2xs font-medium text-accent tabular-nums hover:bg-hover focus-visible:-outline-offset-2 aria-expanded:bg-selected"
        onClick={openNow}
      >
        {percent === null ? "运行中" : `${percent}%`}
        <ProgressBar percent={percent} label="总进度" className="w-7" />
        {running.length > 1 && <CountBadge count={running.length} className="absolute -top-1.5 -right-1.5" />}
      </button>
      {open && <TaskPanel title={title} onClose={close} onFocusLost={() => button.current?.focus()} />}
    </section>
  );
}

interface TaskPanelProps {
  title: string;
  onClose: () => void;
  /** Called before the panel closes with the focus inside it. */
  onFocusLost: () => void;
}

function TaskPanel({ title, onClose, onFocusLost }: TaskPanelProps) {
  const panel = useRef<HTMLDivElement>(null);
  const dismiss = () => {
    // This must come before `onClose`, while the panel is still in the document: removing the
    // focused element would drop the focus to the body. Focus that is elsewhere is left alone.
    if (panel.current?.contains(document.activeElement)) onFocusLost();
    onClose();
  };
  // On the window, because a panel that the pointer opened does not have the focus.
  useEffect(() => {
    // The effect has no dependency list, so the listener is replaced after each render and calls
    // the `dismiss` that holds the current props.
    const dismissOnEscape = (event: KeyboardEvent) => event.key === "Escape" && dismiss();
    window.addEventListener("keydown", dismissOnEscape);
    return () => window.removeEventListener("keydown", dismissOnEscape);
  });

  return (
    // The gap beside the sidebar is padding, so that the pointer crosses it without leaving the widget.
    <div ref={panel} className="absolute bottom-0 left-full z-40 pl-2">
      <div className="floating w-64 animate-fade-in">
        <header className="flex items-center justify-between py-2 pr-2 pl-5">
          <h2 className="text-xs font-medium">{title}</h2>
          <IconButton icon={X} size="xs" label="收起任务进度" onClick={dismiss} />
        </header>
        <TaskProgressList className="max-h-[60vh] px-2 pb-2" />
      </div>
    </div>
  );
}
