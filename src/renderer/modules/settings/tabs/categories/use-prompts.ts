import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import { setPageDirty } from "@renderer/stores/page-dirty-store";
import { toastFailure, toastSuccess } from "@renderer/stores/toast-store";
import { errorMessage } from "@shared/errors";
import type { ArchiveLevel, EntityPrompt } from "@shared/types";
import { useCallback } from "react";
import { create } from "zustand";
import { shallow } from "zustand/shallow";
import { nodeKey } from "./tree";

export type PromptTexts = Pick<EntityPrompt, "title" | "content">;
export type Prompts = ReturnType<typeof usePrompts>;

/** A stored prompt's id, or the form below the list. */
export type PromptSlot = number | "new";
type Drafts = Partial<Record<PromptSlot, PromptTexts>>;

export const NO_TEXTS: PromptTexts = { title: "", content: "" };

/** What has been typed and not stored, by node key. It waits while other nodes and pages are shown. */
const useDrafts = create<Record<string, Drafts | undefined>>(() => ({}));

useDrafts.subscribe((all) => {
  const texts = Object.values(all).flatMap((drafts = {}) => Object.values(drafts));
  setPageDirty(
    "settings:prompts",
    texts.some((draft) => draft && !shallow(draft, NO_TEXTS)),
  );
});

const beingStored = new Map<PromptTexts, Promise<void>>();

/** The prompts of a store, a category or a group. A stored one is under edit for as long as it has a draft. */
export function usePrompts(entityType: ArchiveLevel, entityId: number) {
  const listPrompts = useCallback(
    () => invoke("entity-prompts:list", { entityType, entityId }),
    [entityType, entityId],
  );
  const { data: list, failed, reload } = useQuery(listPrompts, { onError: toastFailure });
  const owner = nodeKey(entityType, entityId);
  const drafts = useDrafts((all) => all[owner]) ?? {};

  function setDraft(slot: PromptSlot, texts: PromptTexts | undefined): void {
    useDrafts.setState((all) => ({ [owner]: { ...all[owner], [slot]: texts } }));
  }

  /** The panel's own button may follow that of the prompt, whose request it then waits for. */
  function store(slot: PromptSlot): Promise<void> {
    const draft = drafts[slot] ?? NO_TEXTS;
    const request = beingStored.get(draft) ?? send(slot, draft).finally(() => beingStored.delete(draft));
    beingStored.set(draft, request);
    return request;
  }

  async function send(slot: PromptSlot, draft: PromptTexts): Promise<void> {
    const texts = trimmed(draft);
    if (!texts.title) throw new Error("请输入标题");
    if (!texts.content) throw new Error("请输入提示词内容");
    if (slot === "new") await invoke("entity-prompts:create", { entityType, entityId, ...texts });
    else await invoke("entity-prompts:update", { id: slot, ...texts });
    // What was typed meanwhile is still unsaved.
    if (useDrafts.getState()[owner]?.[slot] === draft) setDraft(slot, undefined);
    await reload();
  }

  const unsavedSlots = [...(list ?? []), { id: "new" as const, ...NO_TEXTS }]
    .filter((stored) => differs(drafts[stored.id], stored))
    .map(({ id }) => id);

  return {
    list,
    isLoading: !list && !failed,
    drafts,
    setDraft,
    isUnsaved: unsavedSlots.length > 0,
    save: (slot: PromptSlot) =>
      attempt(async () => {
        await store(slot);
        toastSuccess(slot === "new" ? "已添加" : "已保存");
      }),
    /** For the panel's own button, from which the prompt may be scrolled out of sight. */
    async storeUnsaved(): Promise<void> {
      try {
        for (const slot of unsavedSlots) await store(slot);
      } catch (error) {
        throw new Error(`提示词未保存：${errorMessage(error)}`);
      }
    },
    remove: (id: number) =>
      attempt(async () => {
        await invoke("entity-prompts:delete", { id });
        toastSuccess("已删除");
        await reload();
      }),
  };
}

export function forgetPromptDrafts(key: string): void {
  useDrafts.setState({ [key]: undefined });
}

function trimmed({ title, content }: PromptTexts): PromptTexts {
  return { title: title.trim(), content: content.trim() };
}

function differs(draft: PromptTexts | undefined, { title, content }: PromptTexts): boolean {
  return draft !== undefined && !shallow(trimmed(draft), { title, content });
}
