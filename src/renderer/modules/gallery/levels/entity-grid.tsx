import { Button, TextField } from "@renderer/components/ui";
import { useVirtualGrid } from "@renderer/lib/pictures/use-virtual-grid";
import { useHostOnly } from "@renderer/stores/remote-store";
import { openSettings } from "@renderer/stores/ui-store";
import type { ArchiveLevel } from "@shared/types";
import { FolderOpen, Plus } from "lucide-react";
import { EmptyView } from "../empty-view";
import { useGalleryStore } from "../store/gallery-store";
import { EntityCard } from "./entity-card";
import { CARD_GAP_PX, CARD_HEIGHT_PX, cardColumns, type Entity, filterEntities, LEVEL_WORDS } from "./rules";
import { useCardPlace } from "./use-card-place";

interface EntityGridProps {
  level: ArchiveLevel;
  entities: Entity[];
  onCreate: () => void;
  onOpenPrompts: (id: number, name: string) => void;
}

/** The stores, a store's categories or a category's groups, as cards that lead one level down. */
export function EntityGrid({ level, entities, onCreate, onOpenPrompts }: EntityGridProps) {
  const keyword = useGalleryStore((state) => state.entityFilters[level]);
  const { setEntityFilter } = useGalleryStore.getState();
  const listed = filterEntities(entities, keyword);
  const word = LEVEL_WORDS[level];

  return (
    <section aria-label={word} className="flex min-h-0 flex-1 flex-col">
      <header className="flex shrink-0 items-center gap-3 px-4 py-3">
        <h2 className="shrink-0 text-base font-semibold">{word}</h2>
        <TextField
          type="search"
          className="flex-1"
          aria-label={`搜索${word}`}
          placeholder={`搜索${word}名称/代号…`}
          value={keyword}
          onChange={(event) => setEntityFilter(level, event.target.value)}
        />
        <Button className="border-dashed" onClick={onCreate} {...useHostOnly()}>
          <Plus className="size-4" />
          创建{word}
        </Button>
      </header>
      {listed.length > 0 ? (
        <Cards level={level} entities={listed} onOpenPrompts={onOpenPrompts} />
      ) : (
        <NoCards level={level} keyword={keyword} onCreate={onCreate} />
      )}
    </section>
  );
}

function Cards({ level, entities, onOpenPrompts }: Omit<EntityGridProps, "onCreate">) {
  const { setNav } = useGalleryStore.getState();
  const { scroller, gridStyle, start, end } = useVirtualGrid({
    count: entities.length,
    columns: cardColumns,
    rowHeightPx: CARD_HEIGHT_PX,
    gapPx: CARD_GAP_PX,
    place: useCardPlace(level),
  });

  return (
    // The last row can be scrolled clear of the import button.
    <div ref={scroller} className="min-h-0 flex-1 overflow-y-auto px-4 pt-1 pb-32">
      <ul style={gridStyle}>
        {entities.slice(start, end).map((entity) => (
          <EntityCard
            key={entity.id}
            level={level}
            entity={entity}
            onOpen={() => setNav({ [`${level}Id`]: entity.id })}
            onOpenPrompts={() => onOpenPrompts(entity.id, entity.name)}
          />
        ))}
      </ul>
    </div>
  );
}

const NOTHING_YET = { store: "还没有店铺", category: "该店铺下尚无品类", group: "该店铺×品类下尚无分组" };

function NoCards({
  level,
  keyword,
  onCreate,
}: {
  level: ArchiveLevel;
  keyword: string;
  onCreate: () => void;
}) {
  const word = LEVEL_WORDS[level];
  const onHostOnly = useHostOnly();
  return (
    <EmptyView
      icon={FolderOpen}
      title={keyword ? `未找到匹配「${keyword}」的${word}` : NOTHING_YET[level]}
      hint={level === "store" && "创建店铺与品类后，点击右下角按钮即可入库图片"}
    >
      <Button variant="primary" onClick={onCreate} {...onHostOnly}>
        ＋ 创建{word}
      </Button>
      {level === "store" && (
        <Button onClick={() => openSettings("gallery", "structure")} {...onHostOnly}>
          管理图库
        </Button>
      )}
    </EmptyView>
  );
}
