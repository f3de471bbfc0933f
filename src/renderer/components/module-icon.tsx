/*
 * Maps each icon name to a drawing and renders it by that name. Most drawings come from
 * lucide-react; two are built here from lists of shapes and have the same component type, so
 * `ModuleIcon` treats them all alike. The `Record` type keeps the table complete: a name added to
 * `IconName` does not compile until it has a drawing.
 */
import type { IconName } from "@shared/module";
import { clsx } from "clsx";
import {
  Book,
  createLucideIcon,
  Download,
  House,
  LayoutGrid,
  type LucideIcon,
  Maximize2,
  MessageSquareMore,
  Scissors,
  Settings,
  ShieldCheck,
  SquareActivity,
  Tag,
  Workflow,
} from "lucide-react";

const Dedupe = createLucideIcon("dedupe", [
  ["circle", { cx: "6", cy: "6", r: "3", key: "first" }],
  ["circle", { cx: "18", cy: "18", r: "3", key: "second" }],
  ["path", { d: "M13 6h5v5M6 13v5h5M10.5 10.5l3 3", key: "links" }],
]);

const Compress = createLucideIcon("compress", [
  ["rect", { x: "3", y: "3", width: "18", height: "18", rx: "2", key: "frame" }],
  ["path", { d: "M12 8v8", opacity: "0.4", key: "line" }],
  ["path", { d: "m9 10 3-3 3 3M9 14l3 3 3-3", key: "chevrons" }],
]);

const DRAWINGS: Record<IconName, LucideIcon> = {
  home: House,
  gallery: LayoutGrid,
  import: Download,
  dedupe: Dedupe,
  infringement: ShieldCheck,
  convert: Maximize2,
  superres: SquareActivity,
  compress: Compress,
  removebg: Scissors,
  labels: Tag,
  workflow: Workflow,
  manual: Book,
  feedback: MessageSquareMore,
  settings: Settings,
};

/**
 * `Object.keys` is typed as plain strings, hence the cast; the names come in the order of the
 * table.
 */
export const MODULE_ICONS = Object.keys(DRAWINGS) as IconName[];

export function ModuleIcon({ icon, className = "size-4" }: { icon: IconName; className?: string }) {
  const Drawing = DRAWINGS[icon];
  return <Drawing className={clsx("shrink-0", className)} />;
}
