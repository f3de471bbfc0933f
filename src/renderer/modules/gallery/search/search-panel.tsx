import { FilePicture } from "@renderer/components/pictures";
import { Button } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import { useFileChooser } from "@renderer/lib/intake/use-file-chooser";
import { useFileDrop } from "@renderer/lib/intake/use-file-drop";
import { fileNameOf } from "@shared/filename";
import { clsx } from "clsx";
import { Upload } from "lucide-react";
import type { ImageSearch } from "./use-image-search";

export function ImageSearchPanel({ search }: { search: ImageSearch }) {
  const { searchFilePath, searchLoading, result, acceptSearchFile } = search;
  const { isDragOver, dropProps } = useFileDrop(([file]) => file && acceptSearchFile(file));
  const chooser = useFileChooser("image/*", acceptSearchFile);
  const subtitle = fileNameOf(searchFilePath) || "选择一张图片，在当前品类或分组内按相似度检索";

  return (
    <section
      aria-label="以图搜图"
      className="flex shrink-0 items-center gap-4 border-b bg-sunken px-4 py-2.5"
      {...dropProps}
    >
      <button
        type="button"
        title="点击选择图片，或直接拖拽图片到此处"
        className={clsx(
          "flex h-18 w-32 shrink-0 flex-col items-center justify-center gap-1 overflow-hidden rounded-lg border border-dashed text-2xs transition-colors hover:border-accent hover:text-accent",
          isDragOver ? "border-accent bg-accent-soft text-accent" : "border-gray-600 text-gray-400",
        )}
        onClick={chooser.open}
      >
        {searchFilePath ? (
          <FilePicture path={searchFilePath} maxEdge={256} alt="待搜图" className="size-full" />
        ) : (
          <>
            <Upload className="size-5" strokeWidth={1.5} />
            点击选图 / 拖拽图片
          </>
        )}
      </button>
      {chooser.input}
      <div className="min-w-0 text-xs text-gray-400">
        <h2 className="text-sm font-semibold text-gray-100">以图搜图</h2>
        <p title={subtitle} className="truncate">
          {subtitle}
        </p>
        <p className="text-gray-500">
          {searchLoading ? "正在识别并检索…" : result && `共在 ${formatCount(result.scoped)} 张图片中检索`}
        </p>
      </div>
      <Button
        variant="primary"
        className="ml-auto min-w-20"
        disabled={!searchFilePath || searchLoading}
        onClick={search.runSearchByImage}
      >
        {searchLoading ? "搜索中…" : "搜图"}
      </Button>
    </section>
  );
}
