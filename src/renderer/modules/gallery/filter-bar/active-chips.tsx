import { Button, RemovableChip } from "@renderer/components/ui";
import { toggled } from "@renderer/lib/sets";
import type { Label } from "@shared/types";
import type { Entity } from "../levels/rules";
import { levelBelow } from "../store/filters";
import { useGalleryStore } from "../store/gallery-store";
import { AVAILABILITY_NAMES, dateChipText, nameOf, scopeChipText } from "./rules";

interface ActiveChipsProps {
  labels: Label[];
  /** Those of the level below the current place. */
  entities: Entity[];
  onCleared: () => void;
}

/** One chip for each condition of the bar. */
export function ActiveChips({ labels, entities, onCleared }: ActiveChipsProps) {
  const gallery = useGalleryStore();
  const { importedFrom, importedTo, labelIds, untagged, availability, facetScope } = gallery;
  // An undo may bring back the facet of another level, whose ids are not these entities'.
  const named = facetScope?.type === levelBelow(gallery.nav) ? entities : [];

  function clearAll(): void {
    onCleared();
    gallery.clearFilters();
  }

  return (
    <div className="flex items-start gap-2 px-4 pb-1.5">
      <div className="flex min-w-0 flex-1 flex-wrap gap-1.5">
        {(importedFrom || importedTo) && (
          <ActiveChip
            text={dateChipText(importedFrom, importedTo)}
            onRemove={() => gallery.setImportedRange("", "")}
          />
        )}
        {labelIds.map((id) => (
          <ActiveChip
            key={id}
            text={`标签：${nameOf(id, labels)}`}
            onRemove={() => gallery.setLabelFilter([...toggled(labelIds, id)], false)}
          />
        ))}
        {untagged && <ActiveChip text="未打标" onRemove={() => gallery.setLabelFilter(labelIds, false)} />}
        {availability !== "all" && (
          <ActiveChip
            text={`状态：${AVAILABILITY_NAMES[availability]}`}
            onRemove={() => gallery.setAvailability("all")}
          />
        )}
        {facetScope && (
          <ActiveChip
            text={scopeChipText(facetScope.ids.map((id) => nameOf(id, named)))}
            onRemove={() => gallery.setFacetScope(null)}
          />
        )}
      </div>
      <Button
        variant="link"
        className="h-6 text-xs"
        title="清除全部筛选条件（含搜索关键词；可撤销）"
        onClick={clearAll}
      >
        清除全部
      </Button>
    </div>
  );
}

function ActiveChip({ text, onRemove }: { text: string; onRemove: () => void }) {
  return (
    <RemovableChip title={text} removeLabel={`移除「${text}」`} onRemove={onRemove}>
      {text}
    </RemovableChip>
  );
}
