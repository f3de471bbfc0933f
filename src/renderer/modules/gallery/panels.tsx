import type { Place } from "@renderer/components/structure";
import type { ArchiveLevel } from "@shared/types";
import { CreateDrawer } from "./levels/create-drawer";
import { refreshGallery } from "./store/gallery-store";
import { GlossaryDialog } from "./upkeep/glossary-dialog";
import { SyncPanel } from "./upkeep/inventory/sync-panel";
import { EntityPromptsDialog } from "./upkeep/prompts-dialog";
import { TrashPanel } from "./upkeep/trash/trash-panel";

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
    case "prompts":
      return <EntityPromptsDialog {...panel} onClose={close} />;
    case "inventory":
      return <SyncPanel focusPaths={panel.focusPaths} onClose={close} />;
    case "trash":
      return (
        <TrashPanel
          onOpenSync={(focusPaths) => onChange({ kind: "inventory", focusPaths })}
          onClose={close}
        />
      );
    case "glossary":
      return <GlossaryDialog onClose={close} />;
    default:
      return null;
  }
}

export function hidesImportButton(panel: Panel | null): boolean {
  return panel?.kind === "create" || panel?.kind === "inventory" || panel?.kind === "trash";
}
