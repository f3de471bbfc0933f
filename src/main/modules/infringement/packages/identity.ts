import type { RiskEntry } from "@shared/types";
import { isReviewSampleRef } from "../library/rules";
import * as riskStore from "../risk-store";
import type { ParsedRiskRecord } from "./record";

export interface Counterpart {
  /** "existing": the record itself. "conflict": it, with another verdict. "merged": another judgement of its image. */
  relation: "existing" | "conflict" | "merged";
  entry: RiskEntry;
}

/** The entry that a record speaks of: by its reference, else by its image, else by its title. */
export function findCounterpart(record: ParsedRiskRecord): Counterpart | null {
  const { source, externalRef, imageSha256, kind, title } = record;
  const byReference = externalRef && riskStore.getByExternalRef(source, externalRef);
  if (byReference)
    return { relation: byReference.verdict === record.verdict ? "existing" : "conflict", entry: byReference };

  const byImage = imageSha256 && riskStore.getBySha256(imageSha256);
  if (byImage) return { relation: "merged", entry: byImage };

  // The samples that reviews make for one entry all have the same title, and differ in their reference alone.
  if (kind === "image" || isReviewSampleRef(externalRef)) return null;
  const byTitle = riskStore.getBySourceTitle(source, title);
  return byTitle && { relation: "existing", entry: byTitle };
}
