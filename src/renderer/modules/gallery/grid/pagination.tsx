import { Pager, Select } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import { PAGE_SIZE_OPTIONS, pageCount, useGalleryStore } from "../store/gallery-store";

export function Pagination() {
  const { page, pageSize, pageNum, loading, setPage, setPageSize } = useGalleryStore();

  return (
    <footer className="flex h-10 shrink-0 items-center gap-3 border-t px-4 text-xs whitespace-nowrap text-gray-400">
      {/* Beside the detail column the sort bar's number has to do. */}
      <span className="hidden tabular-nums @xl:inline">共 {formatCount(page.total)} 张</span>
      <span className="flex shrink-0 items-center gap-1.5 border-r pr-3 @xl:border-l @xl:pl-3">
        每页
        <Select
          size="sm"
          aria-label="每页张数"
          value={pageSize}
          onChange={(event) => setPageSize(Number(event.target.value))}
        >
          {PAGE_SIZE_OPTIONS.map((size) => (
            <option key={size}>{size}</option>
          ))}
        </Select>
        张
      </span>
      <Pager
        page={pageNum}
        pageCount={pageCount(page.total ?? 0, pageSize)}
        disabled={loading}
        onChange={setPage}
      />
    </footer>
  );
}
