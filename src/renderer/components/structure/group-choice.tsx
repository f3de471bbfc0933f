import { Button, TextField } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import { useLatest } from "@renderer/lib/hooks/use-latest";
import { submitsOnEnter } from "@renderer/lib/keyboard/give-keys-back";
import { invoke } from "@renderer/lib/requests/invoke";
import { useHostOnly } from "@renderer/stores/remote-store";
import { toastFailure } from "@renderer/stores/toast-store";
import { GROUP_CODE_RULE } from "@shared/structure-names";
import type { GroupWithCount } from "@shared/types";
import { type KeyboardEvent, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { UpperCaseField } from "./fields";
import { RecordSelect } from "./record-select";
import { useGroups } from "./use-structure-lists";

interface GroupChoiceProps {
  storeId: number | null;
  categoryId: number | null;
  groupId: number | null;
  onChange: (groupId: number | null) => void;
}

const EMPTY_DRAFT = { name: "", code: "" };

/** The select of a category's groups, which gives way to a small form for a new one. */
export function GroupChoice(props: GroupChoiceProps) {
  const { storeId, categoryId, groupId, onChange } = props;
  const latest = useLatest(props);
  const groups = useGroups(storeId, categoryId, toastFailure);
  const [step, setStep] = useState<"choosing" | "typing" | "creating">("choosing");
  const [draft, setDraft] = useState(EMPTY_DRAFT);
  const select = useRef<HTMLSelectElement>(null);
  const onHostOnly = useHostOnly();
  const hasPlace = storeId !== null && categoryId !== null;

  function closeForm(): void {
    flushSync(() => setStep("choosing"));
    // Unless the user has moved on, the focus has just vanished with the form.
    const list = select.current;
    if (!list || document.activeElement?.matches("input, select, textarea, button")) return;
    list.focus();
    // Tab goes on from here all the same, but an arrow key chooses no other group.
    if (!submitsOnEnter(list)) list.blur();
  }

  async function create(): Promise<void> {
    const name = draft.name.trim();
    if (!name || !hasPlace || step === "creating") return;
    setStep("creating");
    try {
      const { id } = await invoke("groups:create", {
        storeId,
        categoryId,
        name,
        code: draft.code || undefined,
      });
      setDraft(EMPTY_DRAFT);
      closeForm();
      await groups.reload();
      // Another group or category may have been chosen since.
      const now = latest.current;
      if (now.categoryId === categoryId && now.groupId === groupId) now.onChange(id);
    } catch (error) {
      toastFailure(error);
      setStep((current) => (current === "creating" ? "typing" : current));
    }
  }

  if (step !== "choosing") {
    return <NewGroupForm draft={draft} onEdit={setDraft} onCreate={create} onCancel={closeForm} />;
  }
  return (
    <>
      <RecordSelect
        ref={select}
        aria-label="分组"
        className="min-w-0 flex-1"
        disabled={!hasPlace}
        items={groups.items}
        textOf={describeGroup}
        placeholder="请选择分组"
        value={groupId}
        onChange={onChange}
      />
      <Button disabled={!hasPlace} onClick={() => setStep("typing")} {...onHostOnly}>
        + 新建
      </Button>
    </>
  );
}

function describeGroup({ name, code, imageCount }: GroupWithCount): string {
  return `${name}${code ? `（${code}）` : ""} · ${formatCount(imageCount)} 张`;
}

interface NewGroupFormProps {
  draft: typeof EMPTY_DRAFT;
  onEdit: (draft: typeof EMPTY_DRAFT) => void;
  onCreate: () => void;
  onCancel: () => void;
}

function NewGroupForm({ draft, onEdit, onCreate, onCancel }: NewGroupFormProps) {
  const onKeyDown = (event: KeyboardEvent) => {
    const action = { Enter: onCreate, Escape: onCancel }[event.key];
    if (!action || event.nativeEvent.isComposing) return;
    event.stopPropagation();
    action();
  };

  return (
    <>
      <TextField
        autoFocus
        data-takes-escape
        aria-label="新分组名称"
        placeholder="新分组名称"
        value={draft.name}
        onChange={({ target }) => onEdit({ ...draft, name: target.value })}
        onKeyDown={onKeyDown}
      />
      <UpperCaseField
        data-takes-escape
        className="w-27"
        placeholder="代号（可选）"
        title={`入库后参与文件名拼接。${GROUP_CODE_RULE}`}
        value={draft.code}
        onChange={(code) => onEdit({ ...draft, code: code.replace(/[^A-Z0-9]/g, "") })}
        onKeyDown={onKeyDown}
      />
      <Button variant="primary" onClick={onCreate}>
        创建
      </Button>
      <Button onClick={onCancel}>取消</Button>
    </>
  );
}
