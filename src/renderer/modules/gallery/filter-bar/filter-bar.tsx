import { Button, type ButtonProps, IconButton, Tooltip } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import { REDO_KEYS, UNDO_KEYS } from "@renderer/lib/keyboard/key-names";
import { useShortcuts } from "@renderer/lib/keyboard/use-shortcuts";
import { useIsPartnerMachine } from "@renderer/stores/remote-store";
import { clsx } from "clsx";
import { CalendarDays, ChevronDown, Redo2, Tag, Undo2 } from "lucide-react";
import { useState } from "react";
import { LEVEL_WORDS } from "../levels/rules";
import { hasBarFilter, levelBelow } from "../store/filters";
import { useGalleryStore } from "../store/gallery-store";
import type { GalleryData } from "../use-data-loading";
import { ActiveChips } from "./active-chips";
import { ImportTimePanel, LabelsPanel, ScopePanel, StatusPanel } from "./filter-panels";
import { AVAILABILITY_NAMES } from "./rules";

type PanelName = "time" | "labels" | "status" | "scope";

/** Every choice takes effect at once. An open panel pushes the content down and covers nothing. */
export function FilterBar({ data: { levels, labels, place } }: { data: GalleryData }) {
  const gallery = useGalleryStore();
  const { labelIds, untagged, availability, facetScope } = gallery;
  const isPartner = useIsPartnerMachine();
  const [openPanel, setOpenPanel] = useState<PanelName | null>(null);
  const onClose = () => setOpenPanel(null);
  const opening = (name: PanelName) => ({
    "aria-expanded": openPanel === name,
    onClick: () => setOpenPanel(openPanel === name ? null : name),
  });

  const level = levelBelow(gallery.nav);
  const entities = (level && levels[level].data) || [];
  const hasTime = gallery.importedFrom !== "" || gallery.importedTo !== "";
  const toggleUntagged = () => gallery.setLabelFilter(untagged ? labelIds : [], !untagged);

  return (
    <section aria-label="筛选" className="shrink-0 border-b">
      <div className="flex flex-wrap items-center gap-x-1.5 gap-y-1 px-4 py-1.5">
        <Slot active={hasTime} {...opening("time")}>
          <CalendarDays className={SLOT_ICON} />
          {hasTime ? "入库时间 · 已选" : "入库时间"}
        </Slot>
        {/* The labels of a partner's own database are not the host's. */}
        {!isPartner && (
          <Slot active={labelIds.length > 0} {...opening("labels")}>
            <Tag className={SLOT_ICON} />
            {withCount("标签", labelIds.length)}
          </Slot>
        )}
        <Slot active={availability !== "all"} {...opening("status")}>
          {availability === "all" ? "状态" : AVAILABILITY_NAMES[availability]}
        </Slot>
        <Slot active={untagged} onClick={toggleUntagged}>
          {untagged ? "● 未打标" : "未打标"}
        </Slot>
        {level && (
          <Slot active={facetScope !== null} {...opening("scope")}>
            {withCount(LEVEL_WORDS[level], facetScope?.ids.length ?? 0)}
          </Slot>
        )}
        <div className="ml-auto flex items-center">
          <span className="pr-1 text-xs text-gray-500 tabular-nums">
            共 {formatCount(gallery.page.total)} 张
          </span>
          <HistoryButtons />
        </div>
      </div>
      {hasBarFilter(gallery) && <ActiveChips labels={labels} entities={entities} onCleared={onClose} />}
      {openPanel === "time" && <ImportTimePanel onClose={onClose} />}
      {openPanel === "labels" && (
        <LabelsPanel labels={labels} onToggleUntagged={toggleUntagged} onClose={onClose} />
      )}
      {openPanel === "status" && <StatusPanel onClose={onClose} />}
      {openPanel === "scope" && level && (
        <ScopePanel
          level={level}
          entities={entities}
          parentName={(place.category ?? place.store)?.name}
          onClose={onClose}
        />
      )}
    </section>
  );
}

const SLOT_ICON = "hidden size-3.5 @xl:block";

const withCount = (word: string, count: number) => (count > 0 ? `${word} · ${count}` : word);

function Slot({ active, children, ...props }: ButtonProps & { active: boolean }) {
  const isOpen = props["aria-expanded"];
  return (
    <Button size="sm" aria-pressed={active} className="px-2 font-normal shadow-none" {...props}>
      {children}
      {isOpen !== undefined && <ChevronDown className={clsx("-mr-0.5 size-3", isOpen && "rotate-180")} />}
    </Button>
  );
}

function HistoryButtons() {
  const { canUndo, canRedo } = useGalleryStore((state) => state.filterHistory);
  const { undoFilter, redoFilter } = useGalleryStore.getState();
  useShortcuts({ "mod+z": undoFilter, "mod+shift+z": redoFilter });

  return (
    <>
      <Tooltip
        placement="left"
        text={canUndo ? `撤销上一步筛选变更（${UNDO_KEYS}）` : "没有可撤销的筛选变更"}
      >
        <IconButton
          data-repeats
          icon={Undo2}
          size="xs"
          label="撤销筛选变更"
          title=""
          disabled={!canUndo}
          onClick={undoFilter}
        />
      </Tooltip>
      <Tooltip placement="left" text={canRedo ? `重做筛选变更（${REDO_KEYS}）` : "没有可重做的筛选变更"}>
        <IconButton
          data-repeats
          icon={Redo2}
          size="xs"
          label="重做筛选变更"
          title=""
          disabled={!canRedo}
          onClick={redoFilter}
        />
      </Tooltip>
    </>
  );
}
