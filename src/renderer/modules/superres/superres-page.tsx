/*
 * Lets the user pick images, set the upscaling options and start a batch. The capability decides
 * what is shown: a loading state, the download offer or the tool itself. The start button just
 * opens the confirmation; the request goes out when that is accepted, with the batch from
 * `useBatchTool` and the options merged into one object. The summary of the run then appears above
 * the sources.
 */
import {
  BatchBar,
  BatchSourceActions,
  BatchSources,
  ResultPanel,
  StartConfirmation,
  summaryLine,
  ToolPage,
  useBatchTool,
} from "@renderer/components/tool-page";
import { Loading } from "@renderer/components/ui";
import { invoke } from "@renderer/lib/requests/invoke";
import { useCapabilityStore } from "@renderer/stores/capability-store";
import { outputStem } from "@shared/output-names";
import type { SuperResSummary } from "@shared/types";
import { useState } from "react";
import { DownloadOffer } from "./download-offer";
import { describeOptions, OptionFields, useUpscaleOptions } from "./options";

export function SuperResPage() {
  // Undefined until the status has been loaded, which is not the same as unavailable.
  const capability = useCapabilityStore(({ status }) => status?.superRes);
  const tool = useBatchTool<SuperResSummary>({
    taskType: "superres",
    name: "高清放大",
    verb: "放大",
    outputSetting: "lastSuperResOutputDir",
    defaultTemplate: "{name}_x{scale}",
  });
  // The hooks come before the early returns below, as React needs the same hooks in the same order
  // on each render.
  const { options, scales, change } = useUpscaleOptions(capability?.scales);
  const [isConfirming, setConfirming] = useState(false);
  // Options come after the batch in the spread, so they win over a field of the same name. The
  // quality goes along for PNG as well.
  const start = () => tool.start((batch) => invoke("superres:run", { ...batch, ...options, jpgQuality: 90 }));

  // Checked before `available`, so that the download offer does not flash up while the status is
  // still unknown.
  if (!capability) return <Loading />;
  if (!capability.available) return <DownloadOffer />;
  return (
    <ToolPage
      title="高清放大"
      actions={<BatchSourceActions sources={tool.sources} />}
      dropMessage="松开鼠标添加图片（高清放大）"
      onDrop={tool.sources.picker.addFromDrop}
      bar={
        <BatchBar tool={tool} placeholders="{name} {scale} {n}" onStart={() => setConfirming(true)}>
          <OptionFields options={options} scales={scales} onChange={change} />
        </BatchBar>
      }
    >
      {tool.summary && <Results summary={tool.summary} />}
      <BatchSources
        sources={tool.sources}
        label="外部导入"
        iconKind="zoom"
        hint="点击选择一张或多张待放大的图片，也可以选整个文件夹，或直接把图片拖入本页面。"
      />
      <StartConfirmation
        tool={tool}
        open={isConfirming}
        countNote={`（外部导入 ${tool.sources.items.length} 张）`}
        parameters={describeOptions(options)}
        nameOutput={(input) =>
          `${outputStem(tool.template, input, { scale: options.scale })}.${options.format}`
        }
        onStart={start}
        onClose={() => setConfirming(false)}
      />
    </ToolPage>
  );
}

/**
 * A `downscaled` of 0 passes false in place of a text, so no entry is written for it; the success
 * count is given even at 0.
 */
function Results({ summary }: { summary: SuperResSummary }) {
  const { succeeded, downscaled, failed } = summary;
  const line = summaryLine(summary, [`成功 ${succeeded}`, downscaled > 0 && `输入超限预缩放 ${downscaled}`]);
  return <ResultPanel title="本次放大结果" summary={line} failures={failed} />;
}
