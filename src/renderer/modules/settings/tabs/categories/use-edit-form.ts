/*
 * Holds the state of one edit panel for a store, category or group, and fixes the order in which
 * it is saved. Name, remark and cover live in drafts and the prompts in a store of their own, both
 * under the same node key, so unsaved text outlives the panel. A save checks the name, stores the
 * prompts, then calls the panel's own `update`; a throw on the way ends the run there.
 */
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { usePending } from "@renderer/lib/requests/use-pending";
import { toastSuccess } from "@renderer/stores/toast-store";
import type { ArchiveLevel } from "@shared/types";
import { forgetDrafts, useDraft } from "../../use-draft";
import { LEVEL_NOUNS, nodeKey } from "./tree";
import { forgetPromptDrafts, usePrompts } from "./use-prompts";

export interface EditCallbacks {
  onSaved: () => unknown;
  onDelete: () => void;
}

interface EditFormOptions extends EditCallbacks {
  level: ArchiveLevel;
  record: { id: number; name: string; code: string | null; remark: string | null; imageCount: number };
  coverPath?: string | null;
  /** Sends the fields, with whatever else the panel holds. What it throws is shown. */
  update: (
    fields: { id: number; name: string; remark: string | null },
    cover: string | null,
  ) => Promise<unknown>;
}

export type EditForm = ReturnType<typeof useEditForm>;

/** What the panels of the three levels have in common. The code is never sent: folders are named by it. */
export function useEditForm({ level, record, coverPath = null, update, onSaved, onDelete }: EditFormOptions) {
  const { id } = record;
  const noun = LEVEL_NOUNS[level];
  const key = nodeKey(level, id);
  const [name, setName] = useDraft(key, "name", record.name);
  const [remark, setRemark] = useDraft(key, "remark", record.remark ?? "");
  const [cover, setCover] = useDraft(key, "cover", coverPath);
  const prompts = usePrompts(level, id);
  // Trimmed once, for the save and for the comparison below: " A " is sent as "A", and a remark of
  // nothing but spaces becomes null.
  const fields = { id, name: name.trim(), remark: remark.trim() || null };

  const saving = usePending(() =>
    attempt(async () => {
      if (!fields.name) throw new Error(`${noun}名称为必填项`);
      // Comes before the update: a prompt that is refused throws here, and the node's own fields
      // are then not sent.
      await prompts.storeUnsaved();
      await update(fields, cover);
      toastSuccess("已保存");
      await onSaved();
    }),
  );

  const pickingCover = usePending(() =>
    attempt(async () => {
      const srcPath = await invoke("dialog:pick-image", { title: `选择${noun}封面图` });
      // The path of the copy goes into the draft only and reaches the record with the next save.
      // With nothing picked, the cover stays as it was.
      if (srcPath && level !== "group") setCover(await invoke("fs:cover-copy", { srcPath, kind: level, id }));
    }),
  );

  const isUnsaved =
    fields.name !== record.name ||
    fields.remark !== (record.remark || null) ||
    cover !== coverPath ||
    prompts.isUnsaved;
  return {
    key,
    level,
    noun,
    record,
    name,
    setName,
    remark,
    setRemark,
    cover,
    setCover,
    pickingCover,
    prompts,
    saving,
    isUnsaved,
    // Prompt drafts vanish from the screen at once, as they are read from a store. `useDraft`
    // reads its map only on mounting, so the other fields show the stored values once the form is
    // mounted anew.
    discard: () => forgetNodeDrafts(key),
    onDelete,
  };
}

export function forgetNodeDrafts(key: string): void {
  forgetDrafts(key);
  forgetPromptDrafts(key);
}
