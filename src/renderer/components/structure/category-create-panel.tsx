import { invoke } from "@renderer/lib/requests/invoke";
import { toastError } from "@renderer/stores/toast-store";
import { useCallback, useState } from "react";
import { CoverNameAndCode, CreatePanelFrame } from "./create-panel";
import { OptionalNumber } from "./fields";
import { parseSize } from "./rules";
import { type CreatePanelProps, useCreateForm } from "./use-create-form";

interface CategoryCreatePanelProps extends CreatePanelProps {
  storeId: number;
  storeName: string;
  storeCode?: string;
}

export function CategoryCreatePanel({
  storeId,
  storeName,
  storeCode,
  onCreated,
  onCancel,
}: CategoryCreatePanelProps) {
  const listSiblings = useCallback(() => invoke("categories:list", { storeId }), [storeId]);
  const form = useCreateForm({ noun: "品类", listSiblings, onCreated });
  const [width, setWidth] = useState("");
  const [height, setHeight] = useState("");

  const create = () => {
    const fields = form.validate();
    if (!fields) return;
    const { size, error } = parseSize(width, height);
    if (error) return toastError(error);
    void form.create(() => invoke("categories:create", { storeId, ...fields, ...size }), "category");
  };

  return (
    <CreatePanelFrame
      form={form}
      subtitle={`在店铺「${storeName}」下创建`}
      onCreate={create}
      onCancel={onCancel}
    >
      <CoverNameAndCode
        form={form}
        codeHint="代号已自动生成，可修改；1~3 位大写字母，店铺内唯一（创建后不可修改）"
        codeParts={[storeCode, form.code]}
      />
      <div className="flex flex-wrap items-center gap-2 border-t pt-3 text-xs text-gray-500">
        <span className="w-18 font-medium text-gray-400">目标尺寸</span>
        <OptionalNumber aria-label="宽度" value={width} onChange={setWidth} />
        ×
        <OptionalNumber aria-label="高度" value={height} onChange={setHeight} />
        <span>留空不设置</span>
      </div>
    </CreatePanelFrame>
  );
}
