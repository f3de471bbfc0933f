/*
 * Shows the parts for taking in images, first joined into a working intake and then one by one in
 * fixed states. In `Intake`, picked and dropped files go through the same `useImagePicker`, which
 * writes the list and the skipped files through the setters it is given. The fixed cards draw from
 * a thumbnail memory filled in advance, so their states do not depend on files on disk.
 */
import {
  ClearButton,
  DragOverlay,
  EmptyState,
  PathChip,
  PreviewCard,
  PreviewGrid,
  SkippedInfoTag,
} from "@renderer/components/intake";
import { PageTitle, TopBar } from "@renderer/components/top-bar";
import { Button, Spinner } from "@renderer/components/ui";
import sampleImage from "@renderer/icon.svg";
import type { PreviewItem, SkippedInfo } from "@renderer/lib/intake/intake";
import { useFileDrop } from "@renderer/lib/intake/use-file-drop";
import { useImagePicker } from "@renderer/lib/intake/use-image-picker";
import { ThumbnailMemory } from "@renderer/lib/pictures/thumbnails";
import { toastInfo } from "@renderer/stores/toast-store";
import { useState } from "react";
import { Example, type ExampleFamily } from "./example";

export const family: ExampleFamily = { title: "Taking in images", Examples };

/**
 * In order: loaded, loading, gone and damaged. The paths have to differ, since they are the React
 * keys and also link a card to its entry in `CARD_PICTURES`.
 */
const CARDS: PreviewItem[] = [
  { path: "/loaded.png", filename: "小狗.png", sizeBytes: 1536 },
  { path: "", filename: "复古夏日海滩棕榈树印花-最终版.png", sizeBytes: 5_400_000 },
  { path: "/gone/missing.png", filename: "missing.png", sizeBytes: 820_000 },
  { path: "/damaged.png", filename: "damaged.png", sizeBytes: 12_000 },
];
/**
 * Lives at module level so that it is filled once and outlasts renders. The first and last cards
 * get entries; the two between them have none.
 */
const CARD_PICTURES = new ThumbnailMemory();
CARD_PICTURES.set("/loaded.png", { src: sampleImage, missing: false, unreadable: false });
CARD_PICTURES.set("/damaged.png", { src: "", missing: false, unreadable: true });

/**
 * `count` is 57 while `detail` holds 50 rows, the case where the list is shorter than the total.
 * The total therefore has to come from `count`, not from the length of `detail`.
 */
const SKIPPED: SkippedInfo = {
  prefix: "文件夹扫描跳过",
  count: 57,
  detail: Array.from({ length: 50 }, (_, index) => ({
    filename: `草稿-${index + 1}.psd`,
    label: "格式不支持",
  })),
};

function Examples() {
  // Returns a handler instead of showing the toast itself, so `tell("onRemove")` can be written
  // straight into a prop without firing during render.
  const tell = (message: string) => () => toastInfo(message);
  return (
    <>
      <Example
        name="useImagePicker, useFileDrop, TopBar, PageTitle, PreviewGrid, DragOverlay"
        note="A whole intake: pick or drop real files."
      >
        <Intake />
      </Example>
      <Example name="EmptyState" note="Without onPickImages the whole box is the button.">
        <div className="card w-full">
          <EmptyState iconKind="compress" onPickFolder={tell("onPickFolder")} />
        </div>
      </Example>
      <Example name="PreviewCard" note="Loaded, loading, gone and damaged.">
        {CARDS.map((item) => (
          <div key={item.path} className="w-35">
            <PreviewCard item={item} memory={CARD_PICTURES} onRemove={tell("onRemove")} />
          </div>
        ))}
      </Example>
      <Example name="PathChip, ClearButton, SkippedInfoTag" note="These folders do not exist.">
        <PathChip prefix="输出" path="/gone/成品" />
        <PathChip path="D:\印花\2025 年夏季新品第三批待处理的图片和草稿（已筛选）\" />
        <ClearButton disabled onClick={tell("onClick")} />
        <SkippedInfoTag info={SKIPPED} />
      </Example>
    </>
  );
}

function Intake() {
  const [items, setItems] = useState<PreviewItem[]>([]);
  const [skipped, setSkipped] = useState<SkippedInfo | null>(null);
  const [source, setSource] = useState<string | null>(null);
  // The picker gets the setters and so shares this component's state; `items` is changed by picks,
  // by removal from the grid and by `reset`.
  const picker = useImagePicker<PreviewItem>({
    name: "示例",
    folderTitle: "选择图片文件夹",
    // Scanned files already have the shape of a `PreviewItem`, so they pass through unchanged.
    toItem: (file) => file,
    setItems,
    setSkipped,
    onScanned: ({ mode, folder }) => {
      // A drop leaves the source as it was. A null source hides the path chip in the top bar.
      if (mode !== "drop") setSource(folder);
    },
  });

  const reset = (list: PreviewItem[]) => {
    // Comes before the new list is set, because a scan still under way could otherwise add its
    // files to a list that was just cleared or replaced.
    picker.invalidatePending();
    setItems(list);
    setSkipped(null);
    setSource(null);
  };
  const { isDragOver, dropProps } = useFileDrop(picker.addFromDrop);

  const actions = (
    <>
      {picker.busy && <Spinner />}
      {source && <PathChip prefix="来源" path={source} />}
      <Button size="sm" variant="ghost" onClick={() => reset(missingFiles(10_000))}>
        10,000 missing files
      </Button>
      {items.length > 0 && <ClearButton onClick={() => reset([])} />}
    </>
  );

  // `dropProps` sit on the outer section, so files can be dropped both on the empty state and on a
  // filled grid. Removal filters the current list by path through an updater function, so quick
  // removals in a row each start from the latest list.
  return (
    <section aria-label="Intake" className="flex h-120 w-full flex-col rounded-lg border" {...dropProps}>
      <TopBar left={<PageTitle>示例页面</PageTitle>} right={actions} />
      {items.length === 0 ? (
        <EmptyState onPickFolder={picker.pickFolder} onPickImages={picker.pickImages} />
      ) : (
        <div className="flex min-h-0 flex-1 flex-col gap-3 px-6 py-4">
          <p>
            待处理 {items.length} 张{skipped && <SkippedInfoTag info={skipped} />}
          </p>
          <PreviewGrid
            items={items}
            onRemove={(path) => setItems((current) => current.filter((item) => item.path !== path))}
          />
        </div>
      )}
      {isDragOver && <DragOverlay />}
    </section>
  );
}

/**
 * Index 0 gives `/gone/design-1.png` with 0 bytes, and index 9,999 gives `/gone/design-10000.png`
 * with 9,999,000 bytes. The running number keeps the paths unique, which removal by path relies
 * on.
 */
function missingFiles(count: number): PreviewItem[] {
  return Array.from({ length: count }, (_, index) => {
    const filename = `design-${index + 1}.png`;
    return { path: `/gone/${filename}`, filename, sizeBytes: 1000 * index };
  });
}
