import { invoke } from "@renderer/lib/requests/invoke";
import { groupCodeError } from "@shared/structure-names";
import { CodeErrorLine, CreatePanelFrame, NameField } from "./create-panel";
import { CodeInput, CodePreview } from "./fields";
import { type CreatePanelProps, useCreateForm } from "./use-create-form";

interface GroupCreatePanelProps extends CreatePanelProps {
  storeId: number;
  categoryId: number;
  /** Names the store and the category. */
  contextLabel: string;
  storeCode?: string;
  categoryCode?: string;
}

export function GroupCreatePanel({
  storeId,
  categoryId,
  contextLabel,
  storeCode,
  categoryCode,
  onCreated,
  onCancel,
}: GroupCreatePanelProps) {
  const form = useCreateForm({ noun: "分组", findFault: groupCodeError, onCreated });
  const create = () => {
    const fields = form.validate();
    if (!fields) return;
    const remark = fields.remark ?? undefined;
    void form.create(() => invoke("groups:create", { storeId, categoryId, ...fields, remark }));
  };

  return (
    <CreatePanelFrame
      form={form}
      subtitle={`在「${contextLabel}」下创建`}
      onCreate={create}
      onCancel={onCancel}
    >
      <div className="flex gap-2">
        <NameField form={form} />
        <CodeInput
          width={120}
          placeholder="代号（可选）"
          findFault={groupCodeError}
          value={form.code}
          invalid={!!form.codeError}
          onChange={form.setCode}
        />
      </div>
      <div className="flex flex-col gap-1">
        <CodeErrorLine form={form} />
        <CodePreview parts={[storeCode, categoryCode, form.code]} dropEmptyTail />
        <p className="text-xs break-keep text-gray-500 wrap-anywhere">
          分组代号用于生成货号（例：A_T_DOG_000001 的 DOG）；留空则货号不带分组段，创建后不可修改。
        </p>
      </div>
    </CreatePanelFrame>
  );
}
