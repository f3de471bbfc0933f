import { Badge, type Tone } from "@renderer/components/ui";
import {
  type ChipTone,
  CONCLUSION_META,
  COVERAGE_META,
  cloudFailuresOf,
  EXPORT_GROUP_META,
  REVIEW_LABELS,
} from "@shared/infringement-groups";
import type {
  InfringementConclusion,
  InfringementCoverage,
  InfringementExportGroup,
  InfringementReview,
  InfringementSummary,
} from "@shared/types";
import { clsx } from "clsx";

const TONES: Record<ChipTone, Tone> = {
  neutral: "neutral",
  success: "success",
  warning: "warning",
  danger: "danger",
  sky: "info",
  indigo: "reuse",
};

const REVIEW_COLOURS = { unreviewed: "text-gray-500", risk: "text-danger", safe: "text-success" };

export function ConclusionChip({
  conclusion,
  count,
}: {
  conclusion: InfringementConclusion;
  count?: number;
}) {
  return <CountedChip {...CONCLUSION_META[conclusion]} count={count} />;
}

/** Stands before the conclusions, which say nothing of the cloud for these images. */
export function CloudFailureChip({ summary }: { summary: InfringementSummary }) {
  const count = cloudFailuresOf(summary).length;
  return count > 0 && <Badge tone="danger">{`云端未检测 ${count}`}</Badge>;
}

export function ExportGroupChip({ group, count }: { group: InfringementExportGroup; count?: number }) {
  return <CountedChip {...EXPORT_GROUP_META[group]} count={count} />;
}

/** Grey stands for "not checked". Its broken outline tells it from a clear result without any colour. */
function CountedChip({ label, chip, count }: { label: string; chip: ChipTone; count?: number }) {
  return (
    <Badge tone={TONES[chip]} className={clsx(chip === "neutral" && "border border-dashed border-gray-500")}>
      {count === undefined ? label : `${label} ${count}`}
    </Badge>
  );
}

export function CoverageChip({ coverage, prefix = "" }: { coverage: InfringementCoverage; prefix?: string }) {
  const { label, hint, chip } = COVERAGE_META[coverage];
  return (
    <Badge tone={TONES[chip]} title={hint}>
      {prefix + label}
    </Badge>
  );
}

export function ReviewText({
  review,
  labels = REVIEW_LABELS,
}: {
  review: InfringementReview;
  labels?: typeof REVIEW_LABELS;
}) {
  return <span className={clsx("text-xs whitespace-nowrap", REVIEW_COLOURS[review])}>{labels[review]}</span>;
}
