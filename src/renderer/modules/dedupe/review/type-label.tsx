import type { DuplicateType } from "@shared/types";
import { clsx } from "clsx";
import { TYPE_LABELS } from "../rules";

const COLORS: Record<DuplicateType, string> = {
  EXACT: "bg-danger",
  NEAR_DUPLICATE: "bg-warning",
  VISUAL_SIMILAR: "bg-[#facc15]",
  GALLERY_CONFLICT: "bg-info",
};

export function TypeLabel({ type }: { type: DuplicateType }) {
  return (
    <span className="flex items-center gap-2">
      <span className={clsx("size-2.5 rounded-full", COLORS[type])} />
      {TYPE_LABELS[type]}
    </span>
  );
}
