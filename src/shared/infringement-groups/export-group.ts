import type { InfringementExportGroup, InfringementResultItem, InfringementSignal } from "@shared/types";

/** What the seller should do with an image. The user's own review outranks every conclusion. */
export function classifyExportGroup({
  review,
  conclusion,
  signals,
}: Pick<InfringementResultItem, "review" | "conclusion"> & {
  signals?: InfringementSignal[];
}): InfringementExportGroup {
  if (review === "safe") return "ready";
  if (review === "risk") return "reject";
  if (conclusion === "not_checked") return "unchecked";
  if (conclusion === "high" || conclusion === "medium") return "reject";
  return signals?.length ? "check" : "ready";
}
