import { Button, Loading, TextArea, TextField } from "@renderer/components/ui";
import { copyText } from "@renderer/lib/clipboard";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { usePending } from "@renderer/lib/requests/use-pending";
import { useQuery } from "@renderer/lib/requests/use-query";
import { toastFailure, toastSuccess } from "@renderer/stores/toast-store";
import type { EntityPrompt } from "@shared/types";
import { useCallback, useState } from "react";
import { Hint } from "../../layout";
import { labelCls } from "../../widgets";

type PromptTexts = Pick<EntityPrompt, "title" | "content">;

const NO_TEXTS: PromptTexts = { title: "", content: "" };
const DASHED_BOX = "rounded-lg border border-dashed border-gray-700 p-3";

export function EntityPromptEdit({ entityType, entityId }: Pick<EntityPrompt, "entityType" | "entityId">) {
  const listPrompts = useCallback(
    () => invoke("entity-prompts:list", { entityType, entityId }),
    [entityType, entityId],
  );
  const { data: prompts, failed, reload } = useQuery(listPrompts, { onError: toastFailure });
  const [editedId, setEditedId] = useState<number | null>(null);
  if (!prompts && !failed) return <Loading className="py-6" />;

  async function change(request: Promise<unknown>, successText: string): Promise<void> {
    await request;
    toastSuccess(successText);
    await reload();
  }
  const add = (texts: PromptTexts) =>
    change(invoke("entity-prompts:create", { entityType, entityId, ...texts }), "已添加");
  const save = (id: number, texts: PromptTexts) =>
    change(invoke("entity-prompts:update", { id, ...texts }), "已保存");
  const remove = (id: number) => attempt(() => change(invoke("entity-prompts:delete", { id }), "已删除"));

  return (
    <>
      {prompts?.length === 0 && (
        <Hint className={DASHED_BOX}>暂无提示词，添加后可在图库品类卡片上查看并一键复制</Hint>
      )}
      {prompts?.map((prompt) => (
        <article key={prompt.id} aria-label={prompt.title} className="card p-3">
          {prompt.id === editedId ? (
            <PromptForm
              edited={prompt}
              onSave={(texts) => save(prompt.id, texts)}
              onClose={() => setEditedId(null)}
            />
          ) : (
            <PromptView
              prompt={prompt}
              onEdit={() => setEditedId(prompt.id)}
              onDelete={() => remove(prompt.id)}
            />
          )}
        </article>
      ))}
      <section aria-label="新增提示词" className={DASHED_BOX}>
        <h3 className={`${labelCls} mb-2`}>新增提示词</h3>
        <PromptForm onSave={add} />
      </section>
    </>
  );
}

function PromptView({
  prompt,
  onEdit,
  onDelete,
}: {
  prompt: EntityPrompt;
  onEdit: () => void;
  onDelete: () => void;
}) {
  const copy = () => copyText(prompt.content);
  return (
    <>
      <header className="flex items-start">
        <h3 className="min-w-0 flex-1 py-0.5 font-medium wrap-anywhere">{prompt.title}</h3>
        <Button size="sm" variant="ghost" title="复制提示词" onClick={copy}>
          复制
        </Button>
        <Button size="sm" variant="ghost" title="编辑" onClick={onEdit}>
          编辑
        </Button>
        <Button size="sm" variant="ghost" title="删除" className="hover:text-danger" onClick={onDelete}>
          删除
        </Button>
      </header>
      <p className="text-xs whitespace-pre-wrap text-gray-400 wrap-anywhere">{prompt.content}</p>
    </>
  );
}

interface PromptFormProps {
  /** Absent for a new prompt. */
  edited?: PromptTexts;
  onSave: (texts: PromptTexts) => Promise<void>;
  onClose?: () => void;
}

function PromptForm({ edited, onSave, onClose }: PromptFormProps) {
  const [texts, setTexts] = useState(edited ?? NO_TEXTS);
  const saving = usePending(() =>
    attempt(async () => {
      const [title, content] = [texts.title.trim(), texts.content.trim()];
      if (!title) throw new Error("请输入标题");
      if (!content) throw new Error("请输入提示词内容");
      await onSave({ title, content });
      setTexts(NO_TEXTS);
      onClose?.();
    }),
  );
  const idleText = edited ? "保存" : "添加提示词";

  return (
    <div className="flex flex-col gap-2">
      <TextField
        autoFocus={!!edited}
        aria-label="提示词标题"
        placeholder={edited ? "标题（如：复古风）" : "标题（如：复古风、简约、节日限定）"}
        value={texts.title}
        onChange={(event) => setTexts({ ...texts, title: event.target.value })}
      />
      <TextArea
        rows={edited ? 4 : 3}
        aria-label="提示词内容"
        placeholder={edited ? "提示词内容" : "提示词内容（会显示在图库品类卡片弹窗中，支持复制）"}
        value={texts.content}
        onChange={(event) => setTexts({ ...texts, content: event.target.value })}
      />
      <div className="flex justify-end gap-2">
        {onClose && (
          <Button size="sm" onClick={onClose}>
            取消
          </Button>
        )}
        <Button size="sm" disabled={saving.isPending} onClick={saving.start}>
          {saving.isPending ? "保存中…" : idleText}
        </Button>
      </div>
    </div>
  );
}
