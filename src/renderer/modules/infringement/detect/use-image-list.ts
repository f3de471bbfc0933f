import type { PreviewItem, SkippedInfo } from "@renderer/lib/intake/intake";
import { useImagePicker } from "@renderer/lib/intake/use-image-picker";
import { useMemo, useState } from "react";

export type ImageList = ReturnType<typeof useImageList>;

/** The designs to check. */
export function useImageList(isLocked: boolean) {
  const [items, setItems] = useState<PreviewItem[]>([]);
  const [skipped, setSkipped] = useState<SkippedInfo | null>(null);
  const [sourceFolder, setSourceFolder] = useState<string | null>(null);
  const picker = useImagePicker<PreviewItem>({
    name: "侵权自检",
    folderTitle: "选择待检测的图片文件夹",
    toItem: (file) => file,
    setItems,
    setSkipped,
    blocked: () => (isLocked ? "任务进行中，暂不能更改图片来源" : null),
    onScanned: ({ folder }) => void setSourceFolder(folder),
  });

  return {
    items,
    paths: useMemo(() => items.map(({ path }) => path), [items]),
    skipped,
    sourceFolder,
    picker,
    remove: (path: string) => setItems((current) => current.filter((item) => item.path !== path)),
    clear(): void {
      picker.invalidatePending();
      setItems([]);
      setSkipped(null);
      setSourceFolder(null);
    },
  };
}
