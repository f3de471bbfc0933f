/*
 * Lets the user gather images, set a size threshold and start a compression batch, while the
 * shared batch tool holds the sources, the name template, the output folder and the summary.
 * Starting first asks which of the foretold output names would replace a file. If there are none
 * the batch is submitted, otherwise a confirmation opens, and its own start submits directly.
 */
import {
  BatchBar,
  BatchSourceActions,
  BatchSources,
  foretellOutputs,
  type NameOutput,
  Parameter,
  StartConfirmation,
  ToolPage,
  useBatchTool,
} from "@renderer/components/tool-page";
import { NumberField } from "@renderer/components/ui";
import { invoke } from "@renderer/lib/requests/invoke";
import { MIB } from "@shared/bytes";
import { MIN_THRESHOLD_MB } from "@shared/constants";
import type { BatchParams, CompressSummary } from "@shared/types";
import { useState } from "react";
import { CompressResults } from "./compress-results";
import { possibleOutputs } from "./rules";

export function CompressPage() {
  const tool = useBatchTool<CompressSummary>({
    taskType: "compress",
    name: "图片压缩",
    verb: "压缩",
    outputSetting: "lastCompressOutputDir",
    defaultTemplate: "{name}",
  });
  // Kept in the unit that the field shows. It starts at 5 again whenever the page is mounted anew.
  const [threshold, setThreshold] = useState(5);
  const [isAsking, setAsking] = useState(false);
  // The field allows fractions. Rounding once here gives the name forecast and the run the same
  // limit, so both judge an image near it alike.
  const thresholdBytes = Math.round(threshold * MIB);
  const nameOutput: NameOutput = (input) => possibleOutputs(tool.template, input, thresholdBytes);
  // The confirmation passes this function itself, so that an accepted replacement is not
  // questioned a second time.
  const submit = (batch: BatchParams) => invoke("compress:run", { ...batch, thresholdBytes });

  /** The list is held from the click on, as during the run. */
  async function submitUnlessReplacing(batch: BatchParams): Promise<{ taskId: string } | null> {
    const outputs = foretellOutputs(tool.sources.items, nameOutput);
    // A folder that cannot be read is the run's own business, which names the reason.
    const names = await invoke("fs:list-replaced", { outputDir: tool.outputDir, ...outputs }).catch(() => []);
    // The list is empty both when nothing would be replaced and when the lookup failed, and either
    // way the batch goes ahead.
    if (names.length === 0) return submit(batch);
    setAsking(true);
    // Null says that no task was submitted: nothing runs while the question is open.
    return null;
  }

  return (
    <ToolPage
      title="图片压缩"
      note="超过阈值的图片自动压小，未超过的原样保留"
      actions={
        <BatchSourceActions sources={tool.sources} clearTitle="清空图片列表" onCleared={tool.clearSummary} />
      }
      dropMessage={tool.task.isRunning ? null : "松开鼠标添加图片（压缩）"}
      onDrop={tool.sources.picker.addFromDrop}
      bar={
        <BatchBar tool={tool} placeholders="{name} {n}" onStart={() => tool.start(submitUnlessReplacing)}>
          <Parameter
            label="目标大小阈值"
            title="大于该值的图片压到该值以内；透明图保持透明，不一定压得到。其余的原样保留"
          >
            <NumberField
              className="w-20"
              min={MIN_THRESHOLD_MB}
              step={0.5}
              value={threshold}
              onChange={setThreshold}
            />
            MB
          </Parameter>
        </BatchBar>
      }
    >
      {tool.summary && <CompressResults summary={tool.summary} />}
      <BatchSources
        sources={tool.sources}
        label="待处理"
        iconKind="compress"
        hint="点击选择一张或多张图片，也可以选整个文件夹，或直接把图片拖入本页面。"
      />
      <StartConfirmation
        tool={tool}
        open={isAsking}
        parameters={`目标大小阈值：${threshold} MB`}
        nameOutput={nameOutput}
        onStart={() => tool.start(submit)}
        onClose={() => setAsking(false)}
      />
    </ToolPage>
  );
}
