import type { InfringementResultItem, InfringementSignal, InfringementSummary } from "@shared/types";

/** Of the signal that notes why the cloud gave no answer. Stored results hold it. */
export const CLOUD_FAILURE_LABEL = "云端检测未完成";

export function cloudFailureOf({
  signals,
}: Pick<InfringementResultItem, "signals">): InfringementSignal | undefined {
  return signals.find(({ label }) => label === CLOUD_FAILURE_LABEL);
}

/** One for each image that the cloud left unchecked. A check without the cloud has only the notes of earlier ones. */
export function cloudFailuresOf({ items, cloudServicesCalled }: InfringementSummary): InfringementSignal[] {
  return cloudServicesCalled.length > 0 ? items.flatMap((item) => cloudFailureOf(item) ?? []) : [];
}
