import type { IconComponent } from "@renderer/components/icons";
import { Button, type ButtonProps } from "@renderer/components/ui";

interface ToolbarButtonProps extends ButtonProps {
  icon: IconComponent;
  label: string;
  /** Leaves only the icon. */
  compact: boolean;
}

export function ToolbarButton({ icon: Icon, label, compact, children, ...props }: ToolbarButtonProps) {
  return (
    <Button aria-label={label} className={compact ? "w-8 px-0" : "px-2.5"} {...props}>
      <Icon className="size-4" strokeWidth={1.7} />
      {!compact && label}
      {!compact && children}
    </Button>
  );
}
