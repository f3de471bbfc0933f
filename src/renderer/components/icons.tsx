import { clsx } from "clsx";
import {
  ArrowRight,
  BrushCleaning,
  FileText,
  FolderMinus,
  Gift,
  Image,
  Lightbulb,
  type LucideIcon,
  Package,
  Workflow,
  Wrench,
} from "lucide-react";
import type { ComponentType } from "react";

export interface IconProps {
  /** Size and colour. Without a size the icon is a 16 px square. */
  className?: string;
  strokeWidth?: number;
}

/** One of the icons below, or any icon of lucide-react. */
export type IconComponent = ComponentType<IconProps>;

export const IconCleanup = lineIcon(BrushCleaning);
export const IconEdit = lineIcon(Wrench);
export const IconArchive = lineIcon(FolderMinus);
export const IconImage = lineIcon(Image);
export const IconGift = lineIcon(Gift);
export const IconDoc = lineIcon(FileText);
export const IconPackage = lineIcon(Package);
export const IconBulb = lineIcon(Lightbulb);
export const IconArrowRight = lineIcon(ArrowRight);
export const IconWorkflow = lineIcon(Workflow);

function lineIcon(Drawing: LucideIcon): IconComponent {
  return ({ className, strokeWidth = 1.7 }) => (
    <Drawing size={16} strokeWidth={strokeWidth} className={clsx("shrink-0", className)} />
  );
}
