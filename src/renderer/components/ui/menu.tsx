import type { IconComponent } from "@renderer/components/icons";
import { usePageVisible } from "@renderer/lib/navigation/page-visibility";
import { clsx } from "clsx";
import { DropdownMenu, ContextMenu as Primitive } from "radix-ui";
import { createContext, type ReactElement, type RefObject, useContext, useRef, useState } from "react";

const LIST = "floating z-150 min-w-32 animate-fade-in p-1";
const ITEM = "flex h-8 cursor-pointer items-center gap-2 rounded px-2 outline-none select-none";

const ChosenAction = createContext<RefObject<(() => void) | undefined>>({ current: undefined });

/** A list of `MenuItem`s under the `trigger` button, worked with the pointer or the arrow keys. */
export function Menu({
  trigger,
  children,
  ...props
}: DropdownMenu.DropdownMenuContentProps & { trigger: ReactElement }) {
  const [open, setOpen] = useState(false);
  const isPageVisible = usePageVisible();
  const chosen = useRef<() => void>(undefined);
  // A closing menu gives the focus back to its trigger, and would take it from a field that the action shows.
  function runChosenAction(): void {
    chosen.current?.();
    chosen.current = undefined;
  }

  return (
    <DropdownMenu.Root modal={false} open={open && isPageVisible} onOpenChange={setOpen}>
      <DropdownMenu.Trigger asChild>{trigger}</DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          align="end"
          sideOffset={4}
          collisionPadding={8}
          hideWhenDetached
          className={LIST}
          onCloseAutoFocus={runChosenAction}
          {...props}
        >
          <ChosenAction value={chosen}>{children}</ChosenAction>
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}

interface MenuItemProps extends Omit<DropdownMenu.DropdownMenuItemProps, "onSelect"> {
  danger?: boolean;
  /** A smaller second line. */
  hint?: string;
  /** Runs once the menu has closed. */
  onSelect?: () => void;
}

export function MenuItem({ danger, hint, onSelect, children, ...props }: MenuItemProps) {
  const chosen = useContext(ChosenAction);
  return (
    <DropdownMenu.Item
      className={clsx(
        ITEM,
        hint && "h-auto flex-wrap gap-y-0 py-1.5",
        "data-disabled:cursor-default data-disabled:opacity-45",
        danger ? "text-danger data-highlighted:bg-danger/10" : "data-highlighted:bg-selected",
      )}
      onSelect={() => {
        chosen.current = onSelect;
      }}
      {...props}
    >
      {children}
      {hint && <span className="w-full text-2xs text-gray-500">{hint}</span>}
    </DropdownMenu.Item>
  );
}

interface ContextMenuProps {
  items: { icon: IconComponent; label: string; onSelect: () => void }[];
  /** What is right-clicked. */
  children: ReactElement;
}

export function ContextMenu({ items, children }: ContextMenuProps) {
  const isPageVisible = usePageVisible();
  return (
    <Primitive.Root modal={false}>
      <Primitive.Trigger asChild>{children}</Primitive.Trigger>
      {isPageVisible && (
        <Primitive.Portal>
          <Primitive.Content collisionPadding={8} className={LIST}>
            {items.map(({ icon: Icon, label, onSelect }) => (
              <Primitive.Item
                key={label}
                className={clsx(ITEM, "data-highlighted:bg-selected")}
                onSelect={onSelect}
              >
                <Icon className="size-3.5" />
                {label}
              </Primitive.Item>
            ))}
          </Primitive.Content>
        </Primitive.Portal>
      )}
    </Primitive.Root>
  );
}
