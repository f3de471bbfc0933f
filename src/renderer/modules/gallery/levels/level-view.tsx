import { Loading } from "@renderer/components/ui";
import type { ArchiveLevel } from "@shared/types";
import { LoadFailure } from "../load-failure";
import type { Panel } from "../panels";
import { GalleryOnboarding } from "../upkeep/onboarding";
import type { GalleryData } from "../use-data-loading";
import { EntityGrid } from "./entity-grid";

interface LevelViewProps {
  level: ArchiveLevel;
  data: GalleryData;
  onOpenPanel: (panel: Panel) => void;
}

/** The content area above the groups' level, while no filter asks for images. */
export function LevelView({ level, data, onOpenPanel }: LevelViewProps) {
  const { data: items, error } = data.levels[level];
  if (error && (!items || level === "store")) return <LoadFailure message={error} />;
  if (!items) return <Loading />;
  const onCreate = () => onOpenPanel({ kind: "create", level });
  if (level === "store" && items.length === 0) return <GalleryOnboarding onCreateStore={onCreate} />;

  return (
    <EntityGrid
      key={level}
      level={level}
      entities={items}
      onCreate={onCreate}
      onOpenPrompts={(entityId, entityName) =>
        onOpenPanel({ kind: "prompts", entityType: level, entityId, entityName })
      }
    />
  );
}
