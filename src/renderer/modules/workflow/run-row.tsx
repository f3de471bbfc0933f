/*
 * Draws one run as a single wide button with its status, workflow name, error, progress and time,
 * and reports a click anywhere on it to `onOpen`. It formats only the progress, so the caller
 * passes `time` ready to show.
 */
import { RUN_STATUS_META } from "@renderer/lib/navigation/run-context";
import type { WorkflowRun } from "@shared/types";
import { runProgress } from "./rules";

interface RunRowProps {
  run: WorkflowRun;
  time: string;
  /**
   * Nothing is drawn for an absent or empty error, and the title keeps the full text of a
   * truncated one.
   */
  error?: string;
  onOpen: () => void;
}

export function RunRow({ run, time, error, onOpen }: RunRowProps) {
  const { label, chip } = RUN_STATUS_META[run.status];
  return (
    <button
      type="button"
      className="flex h-9 w-full items-center gap-3 rounded-md px-2 text-left hover:bg-hover"
      onClick={onOpen}
    >
      <span className={`w-12 shrink-0 rounded py-0.5 text-center text-2xs font-medium ${chip}`}>{label}</span>
      <span className="min-w-0 flex-1 truncate">{run.workflowName}</span>
      {error && (
        <span title={error} className="max-w-80 truncate text-xs text-danger max-md:hidden">
          {error}
        </span>
      )}
      <span className="text-xs text-gray-400 tabular-nums">{runProgress(run)}</span>
      <span className="w-20 shrink-0 text-right text-xs text-gray-500 tabular-nums">{time}</span>
    </button>
  );
}
