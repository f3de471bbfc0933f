import type { Place } from "@renderer/components/structure";
import type { GalleryNav } from "../store/filters";
import { useGalleryStore } from "../store/gallery-store";

const LINK = "rounded px-1 py-0.5 text-gray-400 transition-colors hover:bg-hover hover:text-gray-100";

export function Breadcrumb({ store, category, group }: Place) {
  const { setNav } = useGalleryStore.getState();
  const jump = (change: Partial<GalleryNav>) => () => setNav(change);

  return (
    <nav aria-label="当前位置" className="-ml-1 flex min-w-0 items-center">
      <button
        type="button"
        className={`shrink-0 ${store ? LINK : "px-1 font-semibold"}`}
        onClick={jump({ storeId: null })}
      >
        全部店铺
      </button>
      {store && <Crumb name={store.name} onJump={category && jump({ categoryId: null })} />}
      {category && <Crumb name={category.name} onJump={group && jump({ groupId: null })} />}
      {group && <Crumb name={group.name} />}
    </nav>
  );
}

/** Without `onJump` it is the current place. */
function Crumb({ name, onJump }: { name: string; onJump?: () => void }) {
  return (
    <>
      <span aria-hidden className="shrink-0 px-0.5 text-gray-600">
        /
      </span>
      {onJump ? (
        <button
          type="button"
          title={name}
          className={`max-w-36 min-w-9 shrink-3 truncate ${LINK}`}
          onClick={onJump}
        >
          {name}
        </button>
      ) : (
        <span aria-current="location" title={name} className="max-w-36 min-w-9 truncate px-1 font-semibold">
          {name}
        </span>
      )}
    </>
  );
}
