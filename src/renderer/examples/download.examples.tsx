/*
 * Shows the download prompt and its progress bar, once wired to the real download hook and
 * otherwise with fixed figures. The live card takes its busy state and progress from
 * `useComponentDownload`, so pressing its button starts an actual download.
 */
import {
  ComponentEmptyState,
  DownloadProgressBar,
  useComponentDownload,
} from "@renderer/components/download";
import { Example, type ExampleFamily } from "./example";

export const family: ExampleFamily = { title: "Model downloads", Examples };

function Examples() {
  const { busyKind, progress, download } = useComponentDownload();
  // Shared by both cards; each adds its own `busy` and `progress` after the spread. `as const`
  // keeps `icon` a literal type instead of widening it to `string`.
  const card = {
    icon: "dedupe" as const,
    title: "先下载图片识别组件",
    description: "自动比对新图与图库之间的相似度，找出重复或近似款。下载一次即可离线使用。",
    onDownload: () => download("embedding"),
  };

  // The fixed figures are `done` out of `total`: 37 of 89 million is about 42%, and a `total` of 0
  // stands for an unknown size.
  return (
    <>
      <Example name="ComponentEmptyState, useComponentDownload" note="This button really downloads.">
        <ComponentEmptyState {...card} busy={busyKind !== null} progress={progress} />
      </Example>
      <Example name="ComponentEmptyState" note="Busy, with a footer.">
        <ComponentEmptyState
          {...card}
          busy
          progress={{ done: 37_000_000, total: 89_000_000 }}
          footer="组件较大，下载需要一点时间"
        />
      </Example>
      <Example name="DownloadProgressBar" note="With and without a known size.">
        <div className="flex w-80 flex-col gap-2">
          <DownloadProgressBar progress={{ done: 120_000_000, total: 180_000_000 }} />
          <DownloadProgressBar progress={{ done: 13_107_200, total: 0 }} />
        </div>
      </Example>
    </>
  );
}
