/*
 * Joins `useCreateForm` to the shared panel parts to create a store: the fields are checked first,
 * then sent, and the cover is saved under the new id.
 */
import { invoke } from "@renderer/lib/requests/invoke";
import { CoverNameAndCode, CreatePanelFrame } from "./create-panel";
import { type CreatePanelProps, useCreateForm } from "./use-create-form";

/**
 * Kept outside the component, because the form's effect depends on it: a new function on each
 * render would request the list again.
 */
const listSiblings = () => invoke("stores:list");

export function StoreCreatePanel({ onCreated, onCancel }: CreatePanelProps) {
  const form = useCreateForm({ noun: "店铺", listSiblings, onCreated });
  const create = () => {
    const fields = form.validate();
    if (fields) void form.create(() => invoke("stores:create", fields), "store");
  };

  return (
    <CreatePanelFrame
      form={form}
      footnote="代号用于归档目录与文件名（例：A_T_000001 的 A），留空则自动分配下一个可用代号。创建后不可修改。"
      onCreate={create}
      onCancel={onCancel}
    >
      <CoverNameAndCode
        form={form}
        codeHint="代号已自动生成，可修改；1~3 位大写字母，全局唯一（创建后不可修改）"
        codeParts={[form.code, undefined]}
      />
    </CreatePanelFrame>
  );
}
