import { ClearButton, EmptyState, PathChip, PreviewGrid, SkippedInfoTag } from "@renderer/components/intake";
import { formatCount } from "@renderer/lib/format/count";
import type { ImageList } from "./use-image-list";

interface ListProps {
  list: ImageList;
  isLocked: boolean;
}

export function ImagesHeader({ list, isLocked, onClear }: ListProps & { onClear: () => void }) {
  const { items, skipped, sourceFolder } = list;
  return (
    <div className="flex h-12 shrink-0 items-center gap-2 px-6">
      <h2 className="mr-auto font-medium">
        {`共 ${formatCount(items.length)} 张`}
        {skipped && <SkippedInfoTag info={skipped} />}
      </h2>
      {sourceFolder && <PathChip prefix="来源" path={sourceFolder} />}
      {!isLocked && <ClearButton title="清空图片列表" onClick={onClear} />}
    </div>
  );
}

export function Images({ list: { items, picker, remove }, isLocked }: ListProps) {
  if (items.length === 0) {
    return (
      <div className="grid grow">
        <EmptyState
          title="选择待检测图片（可多选）或整个文件夹，也可直接拖入图片"
          hint="识别在本机运行时，本地比对不上传图片；开启云端检测时，仅本地未命中高风险的图片会上传到阿里云审核。"
          onPickImages={picker.pickImages}
          onPickFolder={picker.pickFolder}
        />
      </div>
    );
  }
  return (
    // It scrolls by itself, so that the options are near however long the list is.
    <div className="max-h-[32vh] overflow-y-auto">
      <PreviewGrid items={items} minCol={104} scrolls={false} onRemove={isLocked ? undefined : remove} />
    </div>
  );
}
