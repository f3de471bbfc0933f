import type { ItemDecision } from "@shared/types";
import { clsx } from "clsx";
import { Star } from "lucide-react";

interface DecisionMarksProps {
  filename: string;
  isExcluded: boolean;
  isRecommended: boolean;
  tabIndex?: number;
  onToggleExclude: () => void;
}

/** What lies on a group member's picture, in the list and in full screen alike. All keep to its edges. */
export function DecisionMarks({
  filename,
  isExcluded,
  isRecommended,
  tabIndex,
  onToggleExclude,
}: DecisionMarksProps) {
  return (
    <>
      {isExcluded && (
        <span className="pointer-events-none absolute -bottom-1.5 left-1 rounded bg-danger px-1 text-2xs leading-4 font-semibold text-white">
          排除
        </span>
      )}
      {isRecommended && <RecommendedIcon className="pointer-events-none absolute right-1 bottom-1" />}
      <button
        type="button"
        title="排除"
        tabIndex={tabIndex}
        aria-label={`排除 ${filename}`}
        aria-pressed={isExcluded}
        className={clsx(
          "absolute top-1 right-1 size-5 rounded-full text-2xs text-white",
          isExcluded ? "bg-danger" : "bg-black/55 hover:bg-danger/80",
        )}
        onClick={onToggleExclude}
      >
        ✕
      </button>
    </>
  );
}

/** Marks the picture that the program would keep. Its outline shows on white designs too. */
export function RecommendedIcon({ className }: { className?: string }) {
  return <Star className={clsx("size-3.5 shrink-0 fill-[#facc15] text-[#7c6a00]", className)} />;
}

/** The colour of the ring around the picture. An excluded one is not faded: the seller must be able to check it. */
export function frameOf(decision: ItemDecision | undefined, isRecommended: boolean): string {
  if (decision === "KEEP") return "ring-success";
  if (decision === "EXCLUDE") return "ring-danger";
  return isRecommended ? "ring-warning" : "ring-gray-700";
}
