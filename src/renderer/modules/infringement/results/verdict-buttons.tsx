/*
 * Draws one button per verdict and marks the one that equals the current review as pressed. A
 * click only reports the verdict to the caller.
 */
import { Button } from "@renderer/components/ui";
import type { InfringementReview } from "@shared/types";
import type { Verdict } from "./actions";

const VERDICTS = [
  { verdict: "risk", name: "有风险", filled: "danger" },
  { verdict: "safe", name: "安全", filled: "primary" },
] as const;

interface VerdictButtonsProps {
  review: InfringementReview;
  /** For a table row or a tile. */
  short?: boolean;
  onChoose: (verdict: Verdict) => void;
}

/**
 * With `short` the button shows the bare name, so the full wording moves to the hover title.
 */
export function VerdictButtons({ review, short = false, onChoose }: VerdictButtonsProps) {
  return VERDICTS.map(({ verdict, name, filled }) => (
    <Button
      key={verdict}
      size="sm"
      variant={review === verdict ? filled : "secondary"}
      aria-pressed={review === verdict}
      title={short ? `确认${name}` : undefined}
      className={short ? "h-6 grow px-1.5" : undefined}
      onClick={() => onChoose(verdict)}
    >
      {short ? name : `确认${name}`}
    </Button>
  ));
}
