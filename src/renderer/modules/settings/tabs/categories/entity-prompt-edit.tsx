/*
 * Lists the prompts of a store, category or group, lets each be edited in place and ends with a
 * form for a new one. All texts being typed live in prompts.drafts, keyed by the prompt's id or by
 * "new", so the components here keep none of them. A prompt that has a draft shows the form and
 * one without shows its text, which makes setting or clearing a draft the way to enter or leave
 * editing. PromptForm serves both cases and saves its own slot.
 */
import { Button, Loading, TextArea, TextField } from "@renderer/components/ui";
import { copyText } from "@renderer/lib/clipboard";
import { usePending } from "@renderer/lib/requests/use-pending";
import type { EntityPrompt } from "@shared/types";
import { useRef } from "react";
import { Hint } from "../../layout";
import { labelCls } from "../../widgets";
import { NO_TEXTS, type PromptSlot, type Prompts, type PromptTexts } from "./use-prompts";

const DASHED_BOX = "rounded-lg border border-dashed border-gray-700 p-3";

/**
 * Editing starts by setting the prompt itself as its draft, so the form opens with the stored
 * texts. A draft with both texts emptied is still an object and keeps the form open. When the list
 * is undefined after loading, neither the hint for an empty list nor any prompt is shown, but a
 * new one can still be typed.
 */
export function EntityPromptEdit({ prompts }: { prompts: Prompts }) {
  if (prompts.isLoading) return <Loading className="py-6" />;

  return (
    <>
      {prompts.list?.length === 0 && (
        <Hint className={DASHED_BOX}>暂无提示词，添加后可在图库卡片上查看并一键复制</Hint>
      )}
      {prompts.list?.map((prompt) => (
        <article key={prompt.id} aria-label={prompt.title} className="card p-3">
          {prompts.drafts[prompt.id] ? (
            <PromptForm prompts={prompts} slot={prompt.id} />
          ) : (
            <PromptView
              prompt={prompt}
              onEdit={() => prompts.setDraft(prompt.id, prompt)}
              onDelete={() => prompts.remove(prompt.id)}
            />
          )}
        </article>
      ))}
      <section aria-label="新增提示词" className={DASHED_BOX}>
        <h3 className={`${labelCls} mb-2`}>新增提示词</h3>
        <PromptForm prompts={prompts} slot="new" />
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
  // Copies the content alone, without the title.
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

function PromptForm({ prompts, slot }: { prompts: Prompts; slot: PromptSlot }) {
  // True for a stored prompt. Only then does the title take the focus, since that form appears at
  // a click, while the one for a new prompt is there as soon as the panel is and would draw the
  // focus on opening. Cancelling is likewise offered only here, because clearing the draft is what
  // returns to the plain view.
  const edited = slot !== "new";
  // The new slot has no draft until something is typed, so it falls back to empty texts. Each
  // change then sends both texts, the altered one over a copy of the other.
  const texts = prompts.drafts[slot] ?? NO_TEXTS;
  // Pending belongs to this form alone, so saving one prompt does not disable the buttons of the
  // others.
  const saving = usePending(() => prompts.save(slot));
  const idleText = edited ? "保存" : "添加提示词";
  const form = useRef<HTMLDivElement>(null);

  // Runs on each change of either field. With "nearest" the page does not move when the form is
  // already in full view, and the form's scroll margin keeps some space below it when it does.
  function setTexts(typed: PromptTexts): void {
    prompts.setDraft(slot, typed);
    // In a low window the form's buttons lie behind the panel's bar.
    form.current?.scrollIntoView({ block: "nearest" });
  }

  return (
    <div ref={form} className="flex scroll-mb-6 flex-col gap-2">
      <TextField
        autoFocus={edited}
        aria-label="提示词标题"
        placeholder={edited ? "标题（如：复古风）" : "标题（如：复古风、简约、节日限定）"}
        value={texts.title}
        onChange={(event) => setTexts({ ...texts, title: event.target.value })}
      />
      <TextArea
        rows={edited ? 4 : 3}
        aria-label="提示词内容"
        placeholder={edited ? "提示词内容" : "提示词内容（会显示在图库卡片弹窗中，支持复制）"}
        value={texts.content}
        onChange={(event) => setTexts({ ...texts, content: event.target.value })}
      />
      <div className="flex justify-end gap-2">
        {edited && (
          <Button size="sm" onClick={() => prompts.setDraft(slot, undefined)}>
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
