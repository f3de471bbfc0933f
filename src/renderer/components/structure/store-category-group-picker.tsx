/*
 * Lets the user narrow a place from store to category to group. It keeps no choice of its own:
 * `value` comes in, and each select reports a whole new value through `onChange`, with the levels
 * below the changed one set to null. The ids are looked up in the lists from `useStoreCategories`,
 * which also fill the first two selects.
 */
import { toastFailure } from "@renderer/stores/toast-store";
import { clsx } from "clsx";
import type { ReactNode } from "react";
import { CoverBox } from "./cover-picker";
import { GroupChoice } from "./group-choice";
import { RecordSelect } from "./record-select";
import { useStoreCategories } from "./use-structure-lists";

/**
 * Null means nothing is chosen at that level. With store 3, category 7 and group 9, picking store
 * 4 reports 4, null, null, because a category belongs to one store and a group to one category.
 */
export interface PickerValue {
  storeId: number | null;
  categoryId: number | null;
  groupId: number | null;
}

interface PickerProps {
  value: PickerValue;
  onChange: (value: PickerValue) => void;
  /**
   * Without the group field, a change of store or category still reports `groupId` as null.
   */
  showGroup?: boolean;
  /** A row needs some 850 px and wraps in less; "stack" is for dialogs and other narrow places. */
  layout?: "row" | "stack";
}

export function StoreCategoryGroupPicker({ value, onChange, showGroup = true, layout = "row" }: PickerProps) {
  const { storeId, categoryId } = value;
  // With no store the category list is empty as well; `lacksCategory` is false then, so the hint
  // to create one appears only for a chosen store.
  const { stores, categories, lacksCategory } = useStoreCategories(storeId, toastFailure);
  const store = stores.find(({ id }) => id === storeId);
  const category = categories.find(({ id }) => id === categoryId);
  const inRow = layout === "row";

  return (
    <div className={clsx("flex w-full gap-x-4 gap-y-3", inRow ? "flex-wrap" : "flex-col")}>
      <Field label="店铺" className={inRow && "min-w-55 flex-1"}>
        <CoverBox path={store?.logoPath} name={store?.name} placeholder="店铺" sizePx={36} />
        <RecordSelect
          aria-label="店铺"
          className="min-w-0 flex-1"
          items={stores}
          textOf={nameAndCode}
          placeholder="请选择店铺"
          value={storeId}
          onChange={(id) => onChange({ storeId: id, categoryId: null, groupId: null })}
        />
      </Field>
      <Field label="品类" className={inRow && "min-w-55 flex-1"}>
        <CoverBox path={category?.samplePath} name={category?.name} placeholder="品类" sizePx={36} />
        <RecordSelect
          aria-label="品类"
          className="min-w-0 flex-1"
          disabled={storeId === null}
          items={categories}
          textOf={nameAndCode}
          placeholder={lacksCategory ? "还没有品类，请先到图库创建" : "请选择品类"}
          value={categoryId}
          onChange={(id) => onChange({ storeId, categoryId: id, groupId: null })}
        />
      </Field>
      {showGroup && (
        <Field label="分组" className={inRow && "min-w-85 flex-[1.6]"}>
          <GroupChoice {...value} onChange={(groupId) => onChange({ storeId, categoryId, groupId })} />
        </Field>
      )}
    </div>
  );
}

const nameAndCode = ({ name, code }: { name: string; code: string }) => `${name}（${code}）`;

function Field({
  label,
  className,
  children,
}: {
  label: string;
  /**
   * False comes from `inRow && …` in a stack; clsx drops it, and the field has no minimum width.
   */
  className: string | false;
  children: ReactNode;
}) {
  return (
    <div className={clsx("flex flex-col gap-1", className)}>
      <span className="text-xs font-medium text-gray-400">{label}</span>
      <div className="flex h-9 items-center gap-2">{children}</div>
    </div>
  );
}
