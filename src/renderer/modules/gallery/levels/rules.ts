import type { Place } from "@renderer/components/structure";
import { containsText } from "@shared/compare-text";
import type { ArchiveLevel, CategoryWithCount, GroupWithCount, StoreWithCount } from "@shared/types";

export type Entity = StoreWithCount | CategoryWithCount | GroupWithCount;

export const LEVEL_WORDS: Record<ArchiveLevel, string> = { store: "店铺", category: "品类", group: "分组" };

/** A card's texts scroll inside it, so that all are of one height. */
export const CARD_HEIGHT_PX = 114;
export const CARD_GAP_PX = 12;
const MIN_CARD_WIDTH_PX = 232;

/** Only as many cards in a row as leave room for their names. */
export function cardColumns(widthPx: number): number {
  return Math.min(4, Math.max(2, Math.floor((widthPx + CARD_GAP_PX) / (MIN_CARD_WIDTH_PX + CARD_GAP_PX))));
}

/** By name, code, remark or preset size. Keeps the order. */
export function filterEntities(entities: Entity[], keyword: string): Entity[] {
  return entities.filter((entity) => {
    const size = "width" in entity ? [entity.width, entity.height] : [];
    const fields = [entity.name, entity.code, entity.remark, ...size];
    return fields.some((field) => containsText(field?.toString(), keyword));
  });
}

export function coverPathOf(entity: Entity): string | null {
  if ("logoPath" in entity) return entity.logoPath;
  return "samplePath" in entity ? entity.samplePath : null;
}

/** Opens the settings' structure editor on that entity. */
export function editEntity(level: ArchiveLevel, id: number): void {
  window.location.hash = `/settings?${new URLSearchParams({ edit: level, [`${level}Id`]: String(id) })}`;
}

/** What a search covers. `below` is the level of the current place's cards, and null inside a group. */
export function scopeLabelOf(below: ArchiveLevel | null, { store, category, group }: Place): string {
  switch (below) {
    case "store":
      return "所有店铺（跨店铺）";
    case "category":
      return `${store?.name ?? ""}（跨品类）`;
    case "group":
      return `${store?.name ?? ""} / ${category?.name ?? ""}（跨分组）`;
    default:
      return `分组「${group?.name ?? ""}」下`;
  }
}
