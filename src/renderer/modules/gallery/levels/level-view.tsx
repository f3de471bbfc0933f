import { Loading } from "@renderer/components/ui";
import { useIsPartnerMachine } from "@renderer/stores/remote-store";
import type { ArchiveLevel } from "@shared/types";
import { FolderOpen } from "lucide-react";
import { EmptyView } from "../empty-view";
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
  const isPartner = useIsPartnerMachine();
  if (error && (!items || level === "store")) return <LoadFailure message={error} />;
  if (!items) return <Loading />;
  const onCreate = () => onOpenPanel({ kind: "create", level });
  if (level === "store" && items.length === 0) {
    return isPartner ? <EmptyHost /> : <GalleryOnboarding onCreateStore={onCreate} />;
  }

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

/** Stores and categories are made on the host alone. */
function EmptyHost() {
  return (
    <EmptyView
      icon={FolderOpen}
      title="主机的图库还没有店铺"
      hint="请先在主机上创建店铺和品类，之后就能从这里入库"
    />
  );
}
