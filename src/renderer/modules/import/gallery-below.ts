import type { PickerValue } from "@renderer/components/structure";

/** What the workbench knows of the gallery that it lies over. */
export interface GalleryBelow {
  place(): PickerValue;
  goTo(place: PickerValue): void;
}
