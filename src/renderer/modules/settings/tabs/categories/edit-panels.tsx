/*
 * Draws the edit panels for stores and groups, and the common frame that the category panel fills
 * as well. A level's panel says how its record is stored and passes that to useEditForm; the form
 * object that comes back carries texts, drafts and pending states, and EditPanel only lays them
 * out. Fields that only one level has come in as children, and their changes are reported through
 * isUnsaved because the form does not know of them.
 */
import { CoverPicker, RemarkField } from "@renderer/components/structure";
import { Badge, TextField } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import { invoke } from "@renderer/lib/requests/invoke";
import type { GroupWithCount, StoreWithCount } from "@shared/types";
import type { ReactNode } from "react";
import { Hint, Section, TabFrame } from "../../layout";
import { SaveButton, SecondaryButton } from "../../widgets";
import { EntityPromptEdit } from "./entity-prompt-edit";
import { type EditCallbacks, type EditForm, useEditForm } from "./use-edit-form";

/**
 * The form works with a cover whatever the level; here it is read from logoPath and sent back
 * under the same name.
 */
export function StoreEditPanel({ store, ...callbacks }: EditCallbacks & { store: StoreWithCount }) {
  const form = useEditForm({
    level: "store",
    record: store,
    coverPath: store.logoPath,
    // The second argument is the cover to store, which the form passes beside the common fields.
    update: (fields, logoPath) => invoke("stores:update", { ...fields, logoPath }),
    ...callbacks,
  });
  return <EditPanel form={form} footnote="封面图会复制进图库文件夹，原图移走也不影响。" />;
}

/**
 * Groups have no cover: none is handed to the form, the update ignores that argument, and Identity
 * leaves the picker out.
 */
export function GroupEditPanel({ group, ...callbacks }: EditCallbacks & { group: GroupWithCount }) {
  const form = useEditForm({
    level: "group",
    record: group,
    update: (fields) => invoke("groups:update", fields),
    ...callbacks,
  });
  return <EditPanel form={form} footnote="没有代号的分组，货号里不带分组段。" />;
}

interface EditPanelProps {
  form: EditForm;
  footnote: string;
  /** Whether the children hold changes. */
  isUnsaved?: boolean;
  /** Further fields, above the remark. */
  children?: ReactNode;
}

/**
 * The children's state must be passed in by whoever supplies them; without isUnsaved, a change
 * made only in those fields would not show as unsaved.
 */
export function EditPanel({ form, footnote, isUnsaved, children }: EditPanelProps) {
  const { noun, record, saving } = form;
  // The key tells the save button whose drafts it is dealing with. Dropping them goes through the
  // form's discard, while deleting only calls back to the page, which asks first.
  const bar = (
    <>
      <SecondaryButton danger onClick={form.onDelete}>{`删除${noun}`}</SecondaryButton>
      <SaveButton
        saving={saving.isPending}
        draftsOf={form.key}
        unsaved={form.isUnsaved || isUnsaved}
        onDiscard={form.discard}
        onClick={saving.start}
      />
    </>
  );

  return (
    <TabFrame title={`${noun}详情`} bar={bar}>
      <div className="card flex flex-col gap-3 p-4">
        <Identity form={form} />
        {children}
        <RemarkField value={form.remark} onChange={form.setRemark} />
      </div>
      <Section title={`${noun}提示词`}>
        <EntityPromptEdit prompts={form.prompts} />
      </Section>
      <Hint>{`当前图片数 ${formatCount(record.imageCount)}。${footnote}`}</Hint>
    </TabFrame>
  );
}

function Identity({ form }: { form: EditForm }) {
  // The code is taken from the record and not from the form, as it is shown but cannot be edited.
  // The name is a draft and comes from the form.
  const { level, noun, record, pickingCover } = form;
  const isGroup = level === "group";

  return (
    <div className="flex gap-4">
      {!isGroup && (
        <CoverPicker
          size={64}
          path={form.cover}
          busy={pickingCover.isPending}
          pickTitle="点击更换封面"
          onPick={pickingCover.start}
          onClear={() => form.setCover(null)}
        />
      )}
      <div className="flex min-w-0 flex-1 flex-col gap-2">
        <TextField
          aria-label={`${noun}名称`}
          placeholder={`${noun}名称（必填）`}
          value={form.name}
          onChange={(event) => form.setName(event.target.value)}
        />
        <div className="flex items-center gap-2">
          <Badge className="font-mono">{record.code ?? "（无代号）"}</Badge>
          <Hint>
            {isGroup ? "代号（创建后不可修改，用于生成货号）" : "代号（创建后不可修改，影响磁盘路径）"}
          </Hint>
        </div>
      </div>
    </div>
  );
}
