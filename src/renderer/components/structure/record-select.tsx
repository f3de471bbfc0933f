import { Select } from "@renderer/components/ui";
import type { ComponentProps } from "react";

interface RecordSelectProps<Item> extends Omit<ComponentProps<typeof Select>, "value" | "onChange"> {
  items: Item[];
  textOf: (item: Item) => string;
  /** The first entry, which stands for null. */
  placeholder: string;
  value: number | null;
  onChange: (id: number | null) => void;
}

export function RecordSelect<Item extends { id: number }>({
  items,
  textOf,
  placeholder,
  value,
  onChange,
  ...props
}: RecordSelectProps<Item>) {
  return (
    <Select
      value={value ?? ""}
      onChange={({ target }) => onChange(target.value ? Number(target.value) : null)}
      {...props}
    >
      <option value="">{placeholder}</option>
      {items.map((item) => (
        <option key={item.id} value={item.id}>
          {textOf(item)}
        </option>
      ))}
    </Select>
  );
}
