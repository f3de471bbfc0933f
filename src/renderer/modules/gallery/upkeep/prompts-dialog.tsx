/*
 * Shows the prompts of one store, category or group for copying. The list is read through
 * useQuery, and each prompt becomes a row that can be unfolded. Editing happens elsewhere: the
 * footer closes the dialog and leads to the entity in the settings.
 */
import { Button, Dialog, IconButton, ListPlaceholder } from "@renderer/components/ui";
import { copyText } from "@renderer/lib/clipboard";
import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import { toastFailure } from "@renderer/stores/toast-store";
import type { ArchiveLevel, EntityPrompt } from "@shared/types";
import { ChevronDown, ChevronRight, X } from "lucide-react";
import { useCallback, useState } from "react";
import { editEntity, LEVEL_WORDS } from "../levels/rules";

interface EntityPromptsDialogProps {
  entityType: ArchiveLevel;
  entityId: number;
  entityName: string;
  onClose: () => void;
}

/** The texts that the seller copies into an image generator. They are edited in the settings. */
export function EntityPromptsDialog({ entityType, entityId, entityName, onClose }: EntityPromptsDialogProps) {
  // Keeps its identity while the entity stays the same. Written inline, it would hand useQuery a
  // new function at every render.
  const list = useCallback(
    () => invoke("entity-prompts:list", { entityType, entityId }),
    [entityType, entityId],
  );
  const { data: prompts, failed, reload } = useQuery(list, { onError: toastFailure });
  const word = LEVEL_WORDS[entityType];

  // Leaves for the settings page: group 3 ends at #/settings?edit=group&groupId=3. The dialog is
  // closed first, so it doesn't stay open over that page.
  function edit(): void {
    onClose();
    editEntity(entityType, entityId);
  }

  // An empty list and an unread one both lack a length and reach the placeholder. There a failure
  // comes first, then undefined prompts mean loading, and only a list that was read and is empty
  // shows that there are no prompts.
  return (
    <Dialog
      open
      title={`${word}「${entityName}」提示词`}
      widthPx={512}
      className="max-h-[70vh]!"
      headerActions={<IconButton icon={X} label="关闭" onClick={onClose} />}
      footer={
        <Button className="flex-1" title={`到「设置 → 图库」打开这个${word}`} onClick={edit}>
          前往 设置 → 图库 编辑提示词 →
        </Button>
      }
      onClose={onClose}
    >
      <div className="px-5 pt-1">
        {prompts?.length ? (
          <ul className="card divide-y">
            {prompts.map((prompt) => (
              <PromptRow key={prompt.id} {...prompt} />
            ))}
          </ul>
        ) : (
          <ListPlaceholder
            state={failed ? "failed" : prompts ? "loaded" : "loading"}
            title={`该${word}还没有提示词`}
            onRetry={reload}
          >
            {`去 设置 → 图库 → 图库结构，选中这个${word}后添加`}
          </ListPlaceholder>
        )}
      </div>
    </Dialog>
  );
}

/**
 * Each row keeps its own open state. The copy button stands beside the unfolding button and not
 * inside it, so copying doesn't open the row, and it works while the text is folded.
 */
function PromptRow({ title, content }: EntityPrompt) {
  const [isOpen, setOpen] = useState(false);
  const Chevron = isOpen ? ChevronDown : ChevronRight;

  return (
    <li>
      <div className="flex items-center pr-2">
        <button
          type="button"
          title={isOpen ? "收起" : "展开"}
          aria-expanded={isOpen}
          className="flex h-10 min-w-0 flex-1 items-center gap-1.5 rounded-lg px-2 focus-visible:-outline-offset-2"
          onClick={() => setOpen(!isOpen)}
        >
          <Chevron className="size-4 shrink-0 text-gray-500" />
          <span className="truncate">{title}</span>
        </button>
        <Button size="sm" title="复制提示词内容" onClick={() => copyText(content)}>
          复制
        </Button>
      </div>
      {isOpen && (
        <p className="pr-3 pb-3 pl-7.5 text-xs whitespace-pre-wrap text-gray-400 wrap-anywhere">{content}</p>
      )}
    </li>
  );
}
