/*
 * Builds a complete batch tool from the shared frame, with image compression as its work.
 * `useBatchTool` holds the sources, the run and its summary, and the page's parts all receive that
 * one object or pieces of it. Files come in through the drop area or the source actions. The start
 * button opens a confirmation, and only confirming there sends the batch to the main process. The
 * result panel appears once there is a summary.
 */
import {
  BatchBar,
  BatchSourceActions,
  BatchSources,
  Parameter,
  ResultPanel,
  StartConfirmation,
  summaryLine,
  ToolPage,
  useBatchTool,
} from "@renderer/components/tool-page";
import { invoke } from "@renderer/lib/requests/invoke";
import type { CompressSummary } from "@shared/types";
import { useState } from "react";
import { Example, type ExampleFamily } from "./example";

export const family: ExampleFamily = { title: "The frame of a tool page", Examples };

/**
 * Split in two only for line length; joined with commas they form the example's name.
 */
const PIECES = [
  "useBatchTool, useTask, ToolPage, BatchSources, BatchSourceActions, SourceList",
  "BatchBar, Parameter, PinnedBar, TaskProgressStrip, StartConfirmation, ResultPanel",
];

function Examples() {
  return (
    <Example name={PIECES.join(", ")} note="A whole tool: it really compresses.">
      <section aria-label="Tool" className="h-140 w-full overflow-hidden rounded-lg border">
        <Tool />
      </section>
    </Example>
  );
}

function Tool() {
  // The type argument is the shape of the summary that `compress:run` ends with. The limit sent
  // along is 2 ** 20 = 1,048,576 bytes, which the bar and the confirmation state as fixed text "1
  // MB", so the three must be changed together.
  const tool = useBatchTool<CompressSummary>({
    taskType: "compress",
    name: "示例工具",
    verb: "压缩",
    outputSetting: "lastCompressOutputDir",
    defaultTemplate: "{name}",
  });
  const { sources, summary } = tool;
  // Keeps the bar's start apart from the real one: the bar sets this to true, and `tool.start` is
  // called from the confirmation.
  const [isConfirming, setConfirming] = useState(false);

  return (
    <ToolPage
      title="示例工具"
      note="一句话说明这个工具做什么"
      actions={<BatchSourceActions sources={sources} />}
      dropMessage="松开鼠标添加图片"
      onDrop={sources.picker.addFromDrop}
      bar={
        <BatchBar tool={tool} placeholders="{name} {n}" onStart={() => setConfirming(true)}>
          <Parameter label="目标大小">1 MB</Parameter>
        </BatchBar>
      }
    >
      {summary && (
        <ResultPanel title="本次结果" summary={summaryLine(summary, [])} failures={summary.failed} />
      )}
      <BatchSources sources={sources} label="已载入" />
      <StartConfirmation
        tool={tool}
        open={isConfirming}
        parameters="目标大小：1 MB"
        nameOutput={({ filename }) => filename}
        onStart={() => tool.start((batch) => invoke("compress:run", { ...batch, thresholdBytes: 2 ** 20 }))}
        onClose={() => setConfirming(false)}
      />
    </ToolPage>
  );
}
