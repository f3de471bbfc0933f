import { clsx } from "clsx";
import { DropdownMenu } from "radix-ui";
import type { ReactElement } from "react";

/** A list of `MenuItem`s under the `trigger` button, worked with the pointer or the arrow keys. */
export function Menu({
  trigger,
  ...props
}: DropdownMenu.DropdownMenuContentProps & { trigger: ReactElement }) {
  return (
    <DropdownMenu.Root modal={false}>
      <DropdownMenu.Trigger asChild>{trigger}</DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          align="end"
          sideOffset={4}
          collisionPadding={8}
          hideWhenDetached
          className="floating z-150 min-w-32 animate-fade-in p-1"
          {...props}
        />
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}

export function MenuItem({ danger, ...props }: DropdownMenu.DropdownMenuItemProps & { danger?: boolean }) {
  return (
    <DropdownMenu.Item
      className={clsx(
        "flex h-8 cursor-pointer items-center gap-2 rounded px-2 outline-none select-none",
        "data-disabled:cursor-default data-disabled:opacity-45",
        danger ? "text-danger data-highlighted:bg-danger/10" : "data-highlighted:bg-selected",
      )}
      {...props}
    />
  );
}
