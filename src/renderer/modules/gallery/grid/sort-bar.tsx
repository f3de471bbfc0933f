import { Select, Tooltip } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import type { ImageSortKey, SortOrder } from "@shared/types";
import { CircleQuestionMark } from "lucide-react";
import { useGalleryStore } from "../store/gallery-store";

const SORT_NAMES = {
  "seq:asc": "货号从小到大",
  "seq:desc": "货号从大到小",
  "imported_at:desc": "最新入库在前",
  "imported_at:asc": "最早入库在前",
  "width:desc": "宽度从大到小",
  "height:desc": "高度从大到小",
  "size:desc": "文件从大到小",
  "size:asc": "文件从小到大",
};

export function SortBar({ total }: { total: number | null }) {
  const sort = useGalleryStore(({ sortBy, sortOrder }) => `${sortBy}:${sortOrder}`);
  const { setSort } = useGalleryStore.getState();

  return (
    <div className="ml-auto flex shrink-0 items-center gap-2 text-xs text-gray-500">
      <span className="tabular-nums">共 {formatCount(total)} 张</span>
      <span aria-hidden>·</span>
      排序
      <Select
        size="sm"
        aria-label="排序"
        value={sort}
        onChange={({ target }) => setSort(...(target.value.split(":") as [ImageSortKey, SortOrder]))}
      >
        {!(sort in SORT_NAMES) && <option value={sort}>默认顺序</option>}
        {Object.entries(SORT_NAMES).map(([value, name]) => (
          <option key={value} value={value}>
            {name}
          </option>
        ))}
      </Select>
      <Tooltip text="排序只影响当前列表的显示顺序，不会改变归档里的货号" placement="left">
        <CircleQuestionMark className="size-3.5" />
      </Tooltip>
    </div>
  );
}
