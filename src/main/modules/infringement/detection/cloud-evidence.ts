// The paid half of a result. It never ages: a service's answer stays until that service has answered again.

import {
  type AliyunGreenClient,
  type CloudModerationResult,
  cloudToFindings,
  isAnswer,
  isHintOf,
  type LocalFile,
  PartialModerationError,
  type ServiceAnswers,
  toModerationResult,
} from "@main/services/green";
import { TaskCancelledError } from "@main/services/task";
import { errorMessage } from "@shared/errors";
import { CLOUD_FAILURE_LABEL, cloudFailureOf } from "@shared/infringement-groups";
import type { CachedInfringementResult } from "./result-repo";
import {
  conclusionOf,
  coverageOf,
  failureNote,
  includesCloud,
  includesLocal,
  isLocalSignal,
  missingServices,
} from "./rules";

type Evidence = Pick<CachedInfringementResult, "findings" | "signals" | "cloudRaw">;

export interface CloudEvidence extends Evidence {
  isCovered: boolean;
  /** A call was billed in this check, even if another one failed. */
  wasCalled: boolean;
}

export interface Moderation {
  client: AliyunGreenClient;
  services: string[];
}

/** The answers are the facts. What an earlier version made of them may have been an all-clear that they never gave. */
export function judgeAnswersAnew<
  Result extends Evidence & Pick<CachedInfringementResult, "coverage" | "conclusion">,
>(stored: Result): Result {
  const replies = Object.entries(stored.cloudRaw ?? {});
  if (replies.length === 0) return stored;

  const answers = replies.filter(([, data]) => isAnswer(data));
  const raw = Object.fromEntries(answers) as ServiceAnswers;
  const judged = withAnswers({ ...stored, cloudRaw: null }, toModerationResult(raw));
  const isWhole = answers.length === replies.length;
  const notes =
    isWhole || cloudFailureOf(judged) ? [] : [failureNote(CLOUD_FAILURE_LABEL, "云端没有返回检测结论")];
  const coverage = coverageOf(
    includesLocal(stored.coverage),
    includesCloud(stored.coverage) && answers.length > 0,
  );
  return {
    ...judged,
    signals: [...judged.signals, ...notes],
    coverage,
    conclusion: conclusionOf(coverage, judged.findings),
  };
}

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

/** Asks the services that have not answered yet, or all when forced. Their failure is noted and fails nothing. */
export async function completeCloudEvidence(
  stored: CloudEvidence,
  readFile: () => Promise<LocalFile>,
  { client, services, isForced }: Moderation & { isForced: boolean },
): Promise<CloudEvidence> {
  const evidence = {
    ...stored,
    signals: stored.signals.filter(({ label }) => label !== CLOUD_FAILURE_LABEL),
  };
  const wanted = isForced ? services : missingServices(services, evidence.cloudRaw);
  if (wanted.length === 0) return evidence;

  const file = await readFile();
  try {
    const answered = withAnswers(evidence, await client.moderateLocalFile(file, wanted));
    return { ...answered, wasCalled: true, isCovered: true };
  } catch (error) {
    if (error instanceof TaskCancelledError) throw error;
    const kept =
      error instanceof PartialModerationError
        ? { ...withAnswers(evidence, error.answered), wasCalled: error.isBilled }
        : evidence;
    return { ...kept, signals: [...kept.signals, failureNote(CLOUD_FAILURE_LABEL, errorMessage(error))] };
  }
}

function withAnswers<Held extends Evidence>(evidence: Held, result: CloudModerationResult): Held {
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
