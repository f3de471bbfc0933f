import { TextField } from "@renderer/components/ui";
import { Search } from "lucide-react";
import { useState } from "react";
import { levelBelow } from "../store/filters";
import { useGalleryStore } from "../store/gallery-store";

const PLACEHOLDERS = {
  store: "跨所有店铺搜索图片元信息…",
  category: "跨品类搜索图片元信息…",
  group: "跨分组搜索图片元信息…",
  image: "搜索货号/文件名/元信息…",
};

export function SearchBox() {
  const search = useGalleryStore((state) => state.search);
  const level = useGalleryStore((state) => levelBelow(state.nav));
  const { setSearch } = useGalleryStore.getState();
  // Pinyin on its way to characters is shown but not searched for.
  const [composing, setComposing] = useState<string | null>(null);

  return (
    <div className="relative flex w-36 grow items-center @2xl:max-w-72">
      <Search className="pointer-events-none absolute left-2.5 size-3.5 text-gray-500" />
      <TextField
        type="search"
        className="pl-7.5 text-ellipsis"
        aria-label="搜索图片"
        placeholder={PLACEHOLDERS[level ?? "image"]}
        value={composing ?? search}
        onChange={({ target }) => (composing === null ? setSearch : setComposing)(target.value)}
        onCompositionStart={() => setComposing(search)}
        onCompositionEnd={({ currentTarget }) => {
          setComposing(null);
          setSearch(currentTarget.value);
        }}
      />
    </div>
  );
}
