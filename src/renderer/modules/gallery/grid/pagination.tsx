import { Pager, Select } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import { PAGE_SIZE_OPTIONS, pageCount, useGalleryStore } from "../store/gallery-store";

export function Pagination() {
  const { page, pageSize, pageNum, loading, setPage, setPageSize } = useGalleryStore();

  return (
    <footer className="flex h-10 shrink-0 items-center gap-3 border-t px-4 text-xs whitespace-nowrap text-gray-400">
      <span className="tabular-nums">共 {formatCount(page.total)} 张</span>
      <span className="flex items-center gap-1.5 border-x px-3">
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
        pageCount={pageCount(page.total, pageSize)}
        disabled={loading}
        onChange={setPage}
      />
    </footer>
  );
}
