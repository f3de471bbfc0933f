// The paid half of a result. It never ages: a service's answer stays until that service has answered again.

import { TaskCancelledError } from "@main/services/task";
import { ALIYUN_GREEN } from "@shared/constants";
import { errorMessage } from "@shared/errors";
import { CLOUD_FAILURE_LABEL, cloudFailureOf } from "@shared/infringement-groups";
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
} from "../green";
import type { CachedInfringementResult } from "./rules";
import {
  conclusionOf,
  coverageOf,
  failureNote,
  includesCloud,
  includesLocal,
  isLocalSignal,
  missingServices,
} from "./rules";

/**
 * The three fields change together: findings and signals are drawn from the replies in cloudRaw,
 * which are kept by service.
 */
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
  // A result without any reply, or with cloudRaw null, goes back untouched, coverage and
  // conclusion included.
  const replies = Object.entries(stored.cloudRaw ?? {});
  if (replies.length === 0) return stored;

  // A reply without a verdict is dropped here, so it can neither clear nor condemn the design.
  const answers = replies.filter(([, data]) => isAnswer(data));
  const raw = Object.fromEntries(answers) as ServiceAnswers;
  // Starting from null leaves only real answers in cloudRaw. Findings of services without an
  // answer stay as they were stored.
  const judged = withAnswers({ ...stored, cloudRaw: null }, toModerationResult(raw));
  const isWhole = answers.length === replies.length;
  // With two replies of which one is an answer, the lengths differ (1 and 2) and a note is added,
  // unless the result carries a failure already.
  const notes =
    isWhole || cloudFailureOf(judged) ? [] : [failureNote(CLOUD_FAILURE_LABEL, "云端没有返回检测结论")];
  // A cloud finding counts as coverage even where the stored coverage left the cloud out. Without
  // a single answer the next line takes cloud coverage away again.
  const isCovered = includesCloud(stored.coverage) || hasCloudFinding(judged);
  const coverage = coverageOf(includesLocal(stored.coverage), isCovered && answers.length > 0);
  return {
    ...judged,
    signals: [...judged.signals, ...notes],
    coverage,
    conclusion: conclusionOf(coverage, judged.findings),
  };
}

/**
 * Splits off the cloud's share of a stored result. Without replies it is not covered, whatever the
 * stored coverage says, and wasCalled starts false because it speaks of the present check only.
 */
export function storedCloudEvidence(stored: CachedInfringementResult | null): CloudEvidence {
  const cloudRaw = stored?.cloudRaw ?? null;
  return {
    findings: stored?.findings.filter(({ source }) => source === "cloud") ?? [],
    signals: stored?.signals.filter((signal) => !isLocalSignal(signal)) ?? [],
    cloudRaw,
    isCovered: cloudRaw !== null && includesCloud(stored?.coverage ?? "none"),
    wasCalled: false,
  };
}

/** Asks the services that have not answered yet, or all when forced. Their failure is noted and fails nothing. */
export async function completeCloudEvidence(
  stored: CloudEvidence,
  readFile: () => Promise<LocalFile>,
  { client, services, isForced }: Moderation & { isForced: boolean },
): Promise<CloudEvidence> {
  // The old failure note goes first, or it would outlive a successful retry, or stand beside the
  // new note.
  const evidence = {
    ...stored,
    signals: stored.signals.filter(({ label }) => label !== CLOUD_FAILURE_LABEL),
  };
  const wanted = isForced ? services : missingServices(services, evidence.cloudRaw);
  if (wanted.length === 0) return { ...evidence, isCovered: true };

  // Read only once a service has to be asked. It stands outside the try, so an unreadable file
  // fails the check instead of becoming a note.
  const file = await readFile();
  try {
    const answered = withAnswers(evidence, await client.moderateLocalFile(file, wanted));
    return { ...answered, wasCalled: true, isCovered: true };
  } catch (error) {
    // A cancelled task must end here. Noted as a failure, it would yield a result that the caller
    // goes on to store.
    if (error instanceof TaskCancelledError) throw error;
    const partly = error instanceof PartialModerationError ? error : null;
    // Answers that arrived before the failure are merged, so the next unforced check asks only for
    // the rest.
    const kept = partly
      ? { ...withAnswers(evidence, partly.answered), wasCalled: partly.isBilled }
      : evidence;
    // If A and B were wanted and only A answered, the note names B. After any other error it names
    // all that were wanted.
    const unanswered = missingServices(wanted, partly?.answered.raw ?? null);
    const note = failureNote(CLOUD_FAILURE_LABEL, `缺${namesOf(unanswered)}的结果：${errorMessage(error)}`);
    // One service is enough to condemn a design, and not to clear it.
    return { ...kept, isCovered: kept.isCovered || hasCloudFinding(kept), signals: [...kept.signals, note] };
  }
}

function hasCloudFinding({ findings }: Pick<Evidence, "findings">): boolean {
  return findings.some(({ source }) => source === "cloud");
}

function namesOf(services: string[]): string {
  const labels = services.map((id) => ALIYUN_GREEN.services.find((known) => known.id === id)?.label ?? id);
  return labels.map((label) => `「${label}」`).join("");
}

/**
 * Replaces what the answering services said before and leaves the others alone: a new answer from
 * A drops A's old findings and hints, while B's remain.
 */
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
