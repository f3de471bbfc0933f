/*
 * Shows the pictures chosen for conversion before editing begins. Without any, it offers the two
 * pickers and a hint; otherwise it shows the count, what was skipped, and a grid whose remove
 * action goes back to `sources`.
 */
import { EmptyState, PreviewGrid, SkippedInfoTag } from "@renderer/components/intake";
import { BusyCover } from "./busy-cover";
import type { Sources } from "./use-sources";

const EMPTY_HINT = [
  "点击选择一张或多张待转换的图片，也可以选整个文件夹，或把图片直接拖入本页面。",
  "选好店铺和品类，或填好宽和高，再点「进入编辑」。",
].join("\n");

export function ConvertPreviewSection({ sources, starting }: { sources: Sources; starting: boolean }) {
  const { items, skipped, picker } = sources;
  if (items.length === 0) {
    return (
      <div className="min-h-0 flex-1">
        <EmptyState
          title="选择图片（可多选）或整个文件夹"
          hint={<p className="-mx-4">{EMPTY_HINT}</p>}
          onPickFolder={picker.pickFolder}
          onPickImages={picker.pickImages}
        />
      </div>
    );
  }

  // While editing is starting, the grid gets no remove handler and a busy cover is shown, so a
  // picture cannot be removed through it from the list that is being opened.
  return (
    <section className="relative flex min-h-0 flex-1 flex-col gap-3 px-6 pt-4">
      <h2 className="font-medium">
        {`共 ${items.length} 张待转换图片`}
        {skipped && <SkippedInfoTag info={skipped} />}
        <span className="text-xs font-normal text-gray-500">
          （确认店铺/品类或自定义尺寸 → 点右上角「进入编辑」开始处理）
        </span>
      </h2>
      <PreviewGrid items={items} onRemove={starting ? undefined : sources.remove} />
      {starting && <BusyCover>正在进入编辑…</BusyCover>}
    </section>
  );
}
