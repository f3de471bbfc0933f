import type { PickerValue } from "@renderer/components/structure";

/** The levels that the workbench can only choose from. */
export type MissingLevel = "store" | "category";

/** What the workbench knows of the gallery that it lies over. */
export interface GalleryBelow {
  place(): PickerValue;
  goTo(place: PickerValue): void;
  /** Goes to the place and opens the panel for a new record of that level there. */
  create(level: MissingLevel, place: PickerValue): void;
}
