import { clsx } from "clsx";
import { Tabs as Primitive } from "radix-ui";
import type { ReactNode } from "react";

interface TabsProps<Value extends string> {
  /** What the tabs divide, for assistive technology. */
  label: string;
  tabs: readonly { value: Value; label: ReactNode; title?: string; disabled?: boolean }[];
  value: Value;
  onChange: (value: Value) => void;
  className?: string;
}

/** The row of tabs alone; the caller shows what belongs to `value`. */
export function Tabs<Value extends string>({ label, tabs, value, onChange, className }: TabsProps<Value>) {
  return (
    <Primitive.Root asChild value={value} onValueChange={(chosen) => onChange(chosen as Value)}>
      <Primitive.List aria-label={label} className={clsx("flex shrink-0 gap-5 border-b", className)}>
        {tabs.map(({ label, ...tab }) => (
          <Primitive.Trigger
            key={tab.value}
            {...tab}
            aria-controls={undefined}
            className="-mb-px flex h-9 items-center gap-1.5 border-b-2 border-transparent font-medium whitespace-nowrap text-gray-400 transition-colors focus-visible:-outline-offset-2 enabled:hover:text-gray-100 disabled:opacity-45 aria-selected:border-accent aria-selected:text-gray-100"
          >
            {label}
          </Primitive.Trigger>
        ))}
      </Primitive.List>
    </Primitive.Root>
  );
}
