// The paid half of a result. It never ages: a service's answer stays until that service has answered again.

import {
  type AliyunGreenClient,
  type CloudModerationResult,
  cloudToFindings,
  isHintOf,
  PartialModerationError,
} from "@main/services/green";
import { errorMessage } from "@shared/errors";
import type { CachedInfringementResult } from "../result-repo";
import { failureNote, isLocalSignal, missingServices } from "./rules";

export interface CloudEvidence extends Pick<CachedInfringementResult, "findings" | "signals" | "cloudRaw"> {
  isCovered: boolean;
  /** Successfully, in this check. */
  wasCalled: boolean;
}

export interface Moderation {
  client: AliyunGreenClient;
  services: string[];
}

const FAILURE_LABEL = "云端检测未完成";

export function storedCloudEvidence(stored: CachedInfringementResult | null): CloudEvidence {
  const cloudRaw = stored?.cloudRaw ?? null;
  return {
    findings: stored?.findings.filter(({ source }) => source === "cloud") ?? [],
    signals: stored?.signals.filter((signal) => !isLocalSignal(signal)) ?? [],
    cloudRaw,
    isCovered: Object.keys(cloudRaw ?? {}).length > 0,
    wasCalled: false,
  };
}

/** Asks the services that have not answered yet, or all when forced. A failure is noted and fails nothing. */
export async function completeCloudEvidence(
  stored: CloudEvidence,
  path: string,
  { client, services, isForced }: Moderation & { isForced: boolean },
): Promise<CloudEvidence> {
  const evidence = { ...stored, signals: stored.signals.filter(({ label }) => label !== FAILURE_LABEL) };
  const wanted = isForced ? services : missingServices(services, evidence.cloudRaw);
  if (wanted.length === 0) return evidence;

  try {
    const answered = withAnswers(evidence, await client.moderateLocalFile(path, wanted));
    return {
      ...answered,
      wasCalled: true,
      isCovered: missingServices(services, answered.cloudRaw).length === 0,
    };
  } catch (error) {
    const kept = error instanceof PartialModerationError ? withAnswers(evidence, error.answered) : evidence;
    return { ...kept, signals: [...kept.signals, failureNote(FAILURE_LABEL, errorMessage(error))] };
  }
}

function withAnswers(evidence: CloudEvidence, result: CloudModerationResult): CloudEvidence {
  const services = Object.keys(result.raw);
  if (services.length === 0) return evidence;

  const { findings, signals } = cloudToFindings(result);
  const otherFindings = evidence.findings.filter(({ service }) => !services.includes(service ?? ""));
  const otherSignals = evidence.signals.filter(
    (signal) => !services.some((service) => isHintOf(signal, service)),
  );
  return {
    ...evidence,
    findings: [...otherFindings, ...findings],
    signals: [...otherSignals, ...signals],
    cloudRaw: { ...evidence.cloudRaw, ...result.raw },
  };
}
