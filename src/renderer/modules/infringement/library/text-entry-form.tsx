import { Button, FieldLabel, InlineForm, Select, TextField } from "@renderer/components/ui";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { usePending } from "@renderer/lib/requests/use-pending";
import { usePageWork } from "@renderer/stores/page-dirty-store";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import { CATEGORY_LABELS } from "@shared/infringement-groups";
import type { RiskCategory } from "@shared/types";
import { type ChangeEvent, useState } from "react";
import { shallow } from "zustand/shallow";
import { Options } from "./labels";

const EMPTY_DRAFT = { title: "", category: "text" as RiskCategory, keywords: "", description: "" };

/** Closed, it keeps what was typed. */
export function TextEntryForm({ open, onCreated }: { open: boolean; onCreated: () => void }) {
  const [draft, setDraft] = useState(EMPTY_DRAFT);
  const saving = usePending(() => attempt(create));
  usePageWork("infringement", !shallow(draft, EMPTY_DRAFT));

  async function create(): Promise<void> {
    const title = draft.title.trim();
    const keywords = draft.keywords
      .split(/[,，、|]/)
      .map((keyword) => keyword.trim())
      .filter(Boolean);
    if (!title) return toastError("请填写标题");
    if (keywords.length === 0) return toastError("至少填写 1 个关键词");

    await invoke("risk:text-create", {
      title,
      keywords,
      category: draft.category,
      description: draft.description.trim() || null,
    });
    toastSuccess("文字红线条目已创建：后续检测会按文件名关键词提示");
    setDraft(EMPTY_DRAFT);
    onCreated();
  }

  const bind = (field: keyof typeof draft) => ({
    value: draft[field],
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLSelectElement>) =>
      setDraft({ ...draft, [field]: target.value }),
  });

  if (!open) return null;
  return (
    <InlineForm className="card grid grid-cols-2 gap-3 p-4" onSubmit={saving.start}>
      <div className="col-span-2">
        <h3 className="font-semibold">新建文字红线条目</h3>
        <p className="text-xs text-gray-500">
          无图条目，只参与文件名关键词比对（命中记为提示项，不直接判定高/中风险）。适合没有版权图、但需要留意的品牌词/违禁词。
        </p>
      </div>
      <FieldLabel label="标题">
        <TextField autoFocus placeholder="如：某品牌官方名称" {...bind("title")} />
      </FieldLabel>
      <FieldLabel label="类别">
        <Select {...bind("category")}>
          <Options labels={CATEGORY_LABELS} />
        </Select>
      </FieldLabel>
      <FieldLabel label="关键词（逗号分隔，至少 1 个）">
        <TextField placeholder="品牌词1, 品牌词2" {...bind("keywords")} />
      </FieldLabel>
      <FieldLabel label="说明（可选）">
        <TextField placeholder="为什么需要留意" {...bind("description")} />
      </FieldLabel>
      <Button
        type="submit"
        variant="primary"
        className="col-start-2 justify-self-end"
        disabled={saving.isPending}
      >
        {saving.isPending ? "保存中…" : "创建条目"}
      </Button>
    </InlineForm>
  );
}
