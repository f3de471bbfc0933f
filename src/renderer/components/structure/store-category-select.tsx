/*
 * Renders two small selects, a store and its category, each beside its cover. The ids belong to
 * the caller: each choice goes straight out through its own callback, so a new store does not
 * clear the category here. The category select appears only once a store is chosen.
 */
import { CoverBox } from "./cover-picker";
import { RecordSelect } from "./record-select";
import { useStoreCategories } from "./use-structure-lists";

interface StoreCategorySelectProps {
  storeId: number | null;
  categoryId: number | null;
  /** The caller resets the category itself. */
  onStoreChange: (id: number | null) => void;
  onCategoryChange: (id: number | null) => void;
  storePlaceholder?: string;
  categoryPlaceholder?: string;
}

/** The compact choice for a top bar. */
export function StoreCategorySelect({
  storeId,
  categoryId,
  onStoreChange,
  onCategoryChange,
  storePlaceholder = "选店铺",
  categoryPlaceholder = "— 选品类 —",
}: StoreCategorySelectProps) {
  // No `onError` is passed, so a failed load stays silent here.
  const { stores, categories, lacksCategory } = useStoreCategories(storeId);
  const store = stores.find(({ id }) => id === storeId);
  // An id that is not in the loaded list gives undefined, and with it a cover without path or
  // name.
  const category = categories.find(({ id }) => id === categoryId);
  // The width is fixed, so each select also gets the full name as its `title`.
  const look = {
    size: "sm",
    className: "w-32 shrink-0",
    textOf: ({ name }: { name: string }) => name,
  } as const;

  return (
    <div className="flex h-8 items-center gap-2">
      <CoverBox path={store?.logoPath} name={store?.name} sizePx={32} />
      <RecordSelect
        {...look}
        aria-label="店铺"
        title={store?.name}
        items={stores}
        placeholder={storePlaceholder}
        value={storeId}
        onChange={onStoreChange}
      />
      <CoverBox path={category?.samplePath} name={category?.name} sizePx={32} />
      {storeId !== null && (
        <RecordSelect
          {...look}
          aria-label="品类"
          title={category?.name}
          items={categories}
          placeholder={lacksCategory ? "还没有品类" : categoryPlaceholder}
          value={categoryId}
          onChange={onCategoryChange}
        />
      )}
    </div>
  );
}
