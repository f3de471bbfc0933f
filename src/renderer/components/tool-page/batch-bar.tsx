/*
 * Draws the controls that batch tools share around the tool's own parameters: progress, file name
 * template, output folder and start button. The state lives in `tool`, whose setters the fields
 * call, while starting is left to the caller. The hint and the start button both depend on
 * `obstacle`, so a button blocked by a missing choice comes with its reason.
 */
import { FolderPicker } from "@renderer/components/folder-picker";
import { PinnedBar } from "@renderer/components/pinned-bar";
import { Button, TextField } from "@renderer/components/ui";
import type { ReactNode } from "react";
import { TaskProgressStrip } from "./task-progress-strip";
import type { BatchTool } from "./use-batch-tool";

interface BatchBarProps {
  tool: BatchTool;
  /** The placeholders that the file name template knows. */
  placeholders: string;
  /**
   * The button calls this only with at least one source, an output folder and no running task.
   */
  onStart: () => void;
  /** The tool's own parameters. */
  children: ReactNode;
}

export function BatchBar({ tool, placeholders, onStart, children }: BatchBarProps) {
  const { verb, task, outputDir } = tool;
  const count = tool.sources.items.length;
  // Holds the first thing missing, or false. With 0 sources and no folder it asks for the images;
  // with 5 sources and no folder, for the folder; with both, the button is free and shows（5）.
  const obstacle =
    (count === 0 && "请先选择图片或文件夹，或直接拖入图片") || (!outputDir && "请先选择输出目录");

  // A running task disables the button by itself, so the hint is hidden until the task ends.
  return (
    <PinnedBar>
      <TaskProgressStrip task={task} />
      <div className="flex flex-wrap items-center gap-x-5 gap-y-2">
        <h2 className="font-semibold">{`${verb}参数`}</h2>
        {children}
        {obstacle && !task.isRunning && <p className="ml-auto text-xs text-gray-500">{obstacle}</p>}
      </div>
      <div className="mt-2.5 flex items-center gap-5">
        <Parameter label="文件名模板">
          <TextField
            className="w-36"
            value={tool.template}
            onChange={({ target }) => tool.setTemplate(target.value)}
          />
          <span className="text-xs text-gray-500">{placeholders}</span>
        </Parameter>
        <div className="flex min-w-0 flex-1 items-center gap-2">
          <span className="shrink-0 text-gray-400">输出到</span>
          <FolderPicker
            value={outputDir}
            title={`选择${verb}输出目录`}
            placeholder="输出目录"
            buttonText="浏览…"
            onChange={tool.chooseOutputDir}
          />
        </div>
        <Button
          variant="primary"
          className="min-w-28"
          disabled={task.isRunning || !!obstacle}
          onClick={onStart}
        >
          {task.isRunning ? "处理中…" : `开始${verb}（${count}）`}
        </Button>
      </div>
    </PinnedBar>
  );
}

/** A control with its name before it. */
export function Parameter({
  label,
  title,
  children,
}: {
  label: string;
  title?: string;
  /**
   * The label names the first form control in here, and a click on its text reaches that one, so
   * each `Parameter` should hold a single control.
   */
  children: ReactNode;
}) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control is the child
    <label title={title} className="flex shrink-0 items-center gap-2">
      <span className="text-gray-400">{label}</span>
      {children}
    </label>
  );
}
