import {
  BatchBar,
  BatchSourceActions,
  BatchSources,
  Parameter,
  ToolPage,
  useBatchTool,
} from "@renderer/components/tool-page";
import { NumberField } from "@renderer/components/ui";
import { invoke } from "@renderer/lib/requests/invoke";
import { MIB } from "@shared/bytes";
import { MIN_THRESHOLD_MB } from "@shared/constants";
import type { CompressSummary } from "@shared/types";
import { useState } from "react";
import { CompressResults } from "./compress-results";

export function CompressPage() {
  const tool = useBatchTool<CompressSummary>({
    taskType: "compress",
    name: "图片压缩",
    verb: "压缩",
    outputSetting: "lastCompressOutputDir",
    defaultTemplate: "{name}",
  });
  const [threshold, setThreshold] = useState(5);
  const start = () =>
    tool.start((batch) => invoke("compress:run", { ...batch, thresholdBytes: Math.round(threshold * MIB) }));

  return (
    <ToolPage
      title="图片压缩"
      note="超过阈值的图片自动压缩到达标，未超过的原样保留"
      actions={
        <BatchSourceActions sources={tool.sources} clearTitle="清空图片列表" onCleared={tool.clearSummary} />
      }
      dropMessage={tool.task.isRunning ? null : "松开鼠标添加图片（压缩）"}
      onDrop={tool.sources.picker.addFromDrop}
      bar={
        <BatchBar tool={tool} placeholders="{name} {n}" onStart={start}>
          <Parameter
            label="目标大小阈值"
            title="大于该值的图片被压缩到不超过该值，透明图保持透明；小于等于该值的原样保留"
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
    </ToolPage>
  );
}
