import type {
  InfringementConclusion,
  InfringementCoverage,
  InfringementFinding,
  InfringementResultItem,
  InfringementSignal,
} from "@shared/types";

export interface CachedInfringementResult extends InfringementResultItem {
  /** The answer of each cloud service that has been paid for, by its id. */
  cloudRaw: Record<string, unknown> | null;
  /** The revision of the risk library at which the local findings hold; 0 when they hold at none. */
  riskRevision: number;
  batchId: string | null;
}

export function coverageOf(isLocallyCovered: boolean, isCloudCovered: boolean): InfringementCoverage {
  if (isLocallyCovered) return isCloudCovered ? "full" : "local_only";
  return isCloudCovered ? "cloud_only" : "none";
}

export function includesLocal(coverage: InfringementCoverage): boolean {
  return coverage === "full" || coverage === "local_only";
}

export function includesCloud(coverage: InfringementCoverage): boolean {
  return coverage === "full" || coverage === "cloud_only";
}

/** What was not checked is never called clear. Signals are too weak to count. */
export function conclusionOf(
  coverage: InfringementCoverage,
  findings: readonly InfringementFinding[],
): InfringementConclusion {
  if (coverage === "none") return "not_checked";
  if (findings.some(({ riskLevel }) => riskLevel === "high")) return "high";
  return findings.length > 0 ? "medium" : "none";
}

export function countItems(items: InfringementResultItem[]) {
  const concluding = (conclusion: InfringementConclusion) =>
    items.filter((item) => item.conclusion === conclusion).length;
  return {
    high: concluding("high"),
    medium: concluding("medium"),
    none: concluding("none"),
    notChecked: concluding("not_checked"),
    // An item that is taken over whole tells of the calls of earlier checks.
    cloudCalled: items.filter(({ cloudCalled, fromCache }) => cloudCalled && !fromCache).length,
    cacheHits: items.filter(({ fromCache }) => fromCache).length,
  };
}

/** Then the cloud has nothing to add that is worth its price. */
export function hasHighLocal(findings: readonly InfringementFinding[]): boolean {
  return findings.some(({ source, riskLevel }) => source !== "cloud" && riskLevel === "high");
}

export function missingServices(
  services: readonly string[],
  cloudRaw: CachedInfringementResult["cloudRaw"],
): string[] {
  return services.filter((service) => !Object.hasOwn(cloudRaw ?? {}, service));
}

const LOCAL_FAILURE_LABEL = "本地比对未完成";
/** A label of its own, because results are grouped by label. */
const BYTES_ONLY_LABEL = "只查了完全相同的文件";
/** Stored results hold it, and what an earlier version called it. */
const LOCAL_LABELS = [LOCAL_FAILURE_LABEL, BYTES_ONLY_LABEL, "仅比对了文件哈希"];

/** A signal keeps the design out of the group that is ready to be listed. */
export function failureNote(label: string, detail: string): InfringementSignal {
  return {
    type: "meta",
    label,
    category: "other",
    entryId: null,
    entryTitle: null,
    entryImage: null,
    detail,
  };
}

export function localFailureNote(detail: string): InfringementSignal {
  return failureNote(LOCAL_FAILURE_LABEL, detail);
}

export function bytesOnlyNote(): InfringementSignal {
  return failureNote(BYTES_ONLY_LABEL, "没能比对画面，本次只排除了完全相同的文件");
}

/** Every other signal belongs to the cloud's half of a result. */
export function isLocalSignal({ type, label }: InfringementSignal): boolean {
  return type === "keyword" || LOCAL_LABELS.includes(label);
}
