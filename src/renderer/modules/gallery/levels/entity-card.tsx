import { useCoverImage } from "@renderer/components/structure";
import { ContextMenu, IconButton } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import type { ArchiveLevel } from "@shared/types";
import { clsx } from "clsx";
import { ChevronDown, ChevronUp, MessageSquareText, Pencil } from "lucide-react";
import { useState } from "react";
import { coverPathOf, type Entity, editEntity, LEVEL_WORDS } from "./rules";

const LONG_REMARK_LENGTH = 24;

interface EntityCardProps {
  level: ArchiveLevel;
  entity: Entity;
  onOpen: () => void;
  onOpenPrompts: () => void;
}

export function EntityCard({ level, entity, onOpen, onOpenPrompts }: EntityCardProps) {
  const { id, name, code, remark, imageCount } = entity;

  const card = (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard has the name's button, whose click arrives here
    <li
      className="card relative cursor-pointer p-3 transition-colors hover:border-accent/60 hover:bg-hover"
      onClick={onOpen}
    >
      <div className="flex gap-2.5">
        <Cover entity={entity} />
        <div className="max-h-16 min-w-0 flex-1 overflow-y-auto">
          <button
            type="button"
            title={name}
            className="block w-full truncate pr-4 text-left font-medium focus-visible:-outline-offset-2"
          >
            {name}
          </button>
          {code && <p className="font-mono text-2xs text-gray-500 wrap-anywhere">{code}</p>}
          {remark && <Remark text={remark} />}
        </div>
      </div>
      <p className="mt-2 text-xs text-gray-400 tabular-nums">{formatCount(imageCount)} 张图片</p>
      <IconButton
        icon={MessageSquareText}
        size="xs"
        label={`查看${LEVEL_WORDS[level]}提示词`}
        className="absolute top-1 right-1"
        onClick={(event) => {
          event.stopPropagation();
          onOpenPrompts();
        }}
      />
    </li>
  );

  return (
    <ContextMenu items={[{ icon: Pencil, label: "编辑", onSelect: () => editEntity(level, id) }]}>
      {card}
    </ContextMenu>
  );
}

function Cover({ entity }: { entity: Entity }) {
  const image = useCoverImage(coverPathOf(entity));
  return (
    <div className="flex size-16 shrink-0 items-center justify-center overflow-hidden rounded-md bg-selected">
      {image.src ? (
        <img {...image} alt="" title={entity.name} className="size-full object-contain" />
      ) : (
        <span title={entity.code ?? ""} className="truncate px-1 font-mono font-medium text-gray-400">
          {entity.code || "—"}
        </span>
      )}
    </div>
  );
}

function Remark({ text }: { text: string }) {
  const [isExpanded, setExpanded] = useState(false);
  return (
    <div className="flex items-end text-2xs leading-3.25 text-gray-500">
      <p
        title={text}
        className={clsx("flex-1 wrap-anywhere", isExpanded ? "whitespace-pre-wrap" : "line-clamp-2")}
      >
        {text}
      </p>
      {text.length > LONG_REMARK_LENGTH && (
        <button
          type="button"
          title={isExpanded ? "折叠备注" : "展开备注"}
          className="shrink-0 rounded hover:text-gray-100 focus-visible:-outline-offset-2"
          onClick={(event) => {
            event.stopPropagation();
            setExpanded(!isExpanded);
          }}
        >
          {isExpanded ? <ChevronUp className="size-3.5" /> : <ChevronDown className="size-3.5" />}
        </button>
      )}
    </div>
  );
}
