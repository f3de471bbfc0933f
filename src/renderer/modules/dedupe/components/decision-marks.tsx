import { clsx } from "clsx";

interface DecisionMarksProps {
  filename: string;
  isExcluded: boolean;
  isRecommended: boolean;
  tabIndex?: number;
  onToggleExclude: () => void;
}

/** What lies on a group member's picture, in the list and in full screen alike. */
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
        <span className="pointer-events-none absolute inset-0 m-auto size-fit rounded bg-danger px-1.5 text-xs font-semibold text-white line-through">
          排除
        </span>
      )}
      {isRecommended && <span className="pointer-events-none absolute right-1 bottom-0.5 text-xs">⭐</span>}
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
