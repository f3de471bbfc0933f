import { Notice } from "@renderer/components/ui";
import { useLibraryFolderStore } from "@renderer/stores/library-folder-store";

export function MissingLibraryNotice() {
  const root = useLibraryFolderStore((state) => state.missingRoot);
  if (!root) return null;

  return (
    <Notice tone="warning" title={`找不到图库文件夹：${root}`} className="m-3 mb-0 shrink-0">
      {
        "请接好图库所在的磁盘，接好后会自动恢复。如果图库已经移到别处，请在「设置 → 图库 → 图库位置」中重新选择。"
      }
    </Notice>
  );
}
