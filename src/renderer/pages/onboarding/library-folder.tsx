import { FolderPicker } from "@renderer/components/folder-picker";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import { useSettingsStore } from "@renderer/stores/settings-store";
import { useMemo } from "react";

export function LibraryFolder({ root }: { root: string }) {
  const { exists, choose } = useLibraryFolder(root);
  return (
    <section className="mt-5">
      <h2 className="font-semibold">
        图库文件夹
        <span className="text-xs font-normal text-gray-500">（可选，需要归档时再设也行）</span>
      </h2>
      <p className="mb-3 text-xs text-gray-400">
        图案会按「店铺 / 品类 / 分组」归档在这个文件夹中。建议选一个固定位置（例如「图片 /
        印花图库」），之后可以在设置里更换，但更换不会搬动已有图片。
      </p>
      <FolderPicker value={root} title="选择图库文件夹" placeholder="点击选择文件夹…" onChange={choose} />
      {/* Its height is kept free, so that the answer moves nothing. */}
      <p role="status" className="h-8 pt-1 text-xs">
        {exists === true && <span className="text-success">✓ 文件夹有效</span>}
        {exists === false && <span className="text-danger">所选文件夹不存在，请重新选择</span>}
      </p>
    </section>
  );
}

/** `exists` is null without a root, and until this root has been checked. */
function useLibraryFolder(root: string) {
  const check = useMemo(() => (root ? () => invoke("library:status") : undefined), [root]);
  const { data: status, failed, reload } = useQuery(check);

  const choose = (libraryRoot: string) =>
    attempt(async () => {
      await useSettingsStore.getState().update({ libraryRoot });
      // The same path may be chosen again once its drive is back, and the root then does not change.
      await reload();
    });

  return { exists: failed ? false : (status?.exists ?? null), choose };
}
