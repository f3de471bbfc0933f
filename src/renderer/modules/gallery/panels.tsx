import type { ArchiveLevel } from "@shared/types";
import { CreateDrawer } from "./levels/create-drawer";
import { refreshGallery } from "./store/gallery-store";
import type { Place } from "./use-data-loading";

/** What lies over the page. There is one at a time. */
export type Panel =
  | { kind: "create"; level: ArchiveLevel }
  | { kind: "prompts"; entityType: ArchiveLevel; entityId: number; entityName: string }
  /** `focusPaths` are files just restored from the trash. */
  | { kind: "inventory"; focusPaths: string[] }
  | { kind: "trash" }
  | { kind: "glossary" };

interface PanelsProps {
  panel: Panel | null;
  place: Place;
  onChange: (panel: Panel | null) => void;
}

export function Panels({ panel, place, onChange }: PanelsProps) {
  const close = () => onChange(null);

  switch (panel?.kind) {
    case "create":
      return <CreateDrawer level={panel.level} place={place} onCreated={refreshGallery} onClose={close} />;
    // To come: the prompts, the inventory, the trash and the glossary.
    default:
      return null;
  }
}

export function hidesImportButton(panel: Panel | null): boolean {
  return panel?.kind === "create" || panel?.kind === "inventory" || panel?.kind === "trash";
}
