import type { InfringementConclusion, InfringementCoverage, InfringementFinding } from "@shared/types";
import type { CachedInfringementResult } from "../result-repo";

export function coverageOf(isLocallyCovered: boolean, isCloudCovered: boolean): InfringementCoverage {
  if (isLocallyCovered) return isCloudCovered ? "full" : "local_only";
  return isCloudCovered ? "cloud_only" : "none";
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
