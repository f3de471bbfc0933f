import type { Place } from "@renderer/components/structure";
import { CategoryCreatePanel, GroupCreatePanel, StoreCreatePanel } from "@renderer/components/structure";
import { Drawer } from "@renderer/components/ui";
import type { ArchiveLevel } from "@shared/types";
import { LEVEL_WORDS } from "./rules";

interface CreateDrawerProps {
  level: ArchiveLevel;
  place: Place;
  onCreated: () => void;
  onClose: () => void;
}

/** Escape does not close it: a form would be lost to a key that also cancels pinyin. */
export function CreateDrawer({ level, place: { store, category }, onCreated, onClose }: CreateDrawerProps) {
  const form = {
    onCancel: onClose,
    onCreated() {
      onClose();
      onCreated();
    },
  };

  return (
    <Drawer open title={`新建${LEVEL_WORDS[level]}`} widthPx={560} closeOnEscape={false} onClose={onClose}>
      {/* The forms bring a heading of their own, which would repeat the drawer's. */}
      <div className="px-5 pb-5 [&_h2]:hidden">
        {level === "store" && <StoreCreatePanel {...form} />}
        {level === "category" && store && (
          <CategoryCreatePanel storeId={store.id} storeName={store.name} storeCode={store.code} {...form} />
        )}
        {level === "group" && store && category && (
          <GroupCreatePanel
            storeId={store.id}
            categoryId={category.id}
            contextLabel={`${store.name} / ${category.name}`}
            storeCode={store.code}
            categoryCode={category.code}
            {...form}
          />
        )}
      </div>
    </Drawer>
  );
}
