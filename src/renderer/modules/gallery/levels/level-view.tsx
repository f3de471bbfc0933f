import { Button, Loading } from "@renderer/components/ui";
import type { ArchiveLevel } from "@shared/types";
import { TriangleAlert } from "lucide-react";
import { EmptyView } from "../empty-view";
import type { Panel } from "../panels";
import { refreshGallery } from "../store/gallery-store";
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

function LoadFailure({ message }: { message: string }) {
  const hint = (
    <>
      <p>你的文件没有被修改，可以安全重试。持续失败请到「设置 → 帮助与关于」导出日志。</p>
      <p className="mt-2 font-mono text-danger">{message}</p>
    </>
  );
  return (
    <EmptyView icon={TriangleAlert} title="图库数据加载失败" hint={hint}>
      <Button onClick={refreshGallery}>重试</Button>
    </EmptyView>
  );
}
