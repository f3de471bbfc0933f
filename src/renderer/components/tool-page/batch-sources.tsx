import { ClearButton, EmptyState, PathChip } from "@renderer/components/intake";
import { formatCount } from "@renderer/lib/format/count";
import type { ComponentProps } from "react";
import { SourceList } from "./source-list";
import type { BatchTool } from "./use-batch-tool";

interface BatchSourcesProps extends Pick<ComponentProps<typeof EmptyState>, "hint" | "iconKind"> {
  sources: BatchTool["sources"];
  /** Stands before the number of images. */
  label: string;
}

export function BatchSources({
  sources: { items, skipped, picker, remove },
  label,
  ...look
}: BatchSourcesProps) {
  return (
    <SourceList
      heading={`${label} ${formatCount(items.length)} 张`}
      items={items}
      skipped={skipped}
      onRemove={remove}
      empty={
        <EmptyState
          title="选择图片（可多选）或整个文件夹"
          onPickFolder={picker.pickFolder}
          onPickImages={picker.pickImages}
          {...look}
        />
      }
    />
  );
}

interface BatchSourceActionsProps {
  sources: BatchTool["sources"];
  clearTitle?: string;
  /** For what else the page forgets with its list. */
  onCleared?: () => void;
}

export function BatchSourceActions({
  sources,
  clearTitle = "清空外部图片（文件夹/拖入）",
  onCleared,
}: BatchSourceActionsProps) {
  const clear = () => {
    sources.clear();
    onCleared?.();
  };
  return (
    <>
      {sources.folder && <PathChip prefix="来源" path={sources.folder} />}
      {sources.items.length > 0 && <ClearButton title={clearTitle} onClick={clear} />}
    </>
  );
}
