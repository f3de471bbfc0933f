import { randomUUID } from "node:crypto";
import { basename } from "node:path";
import { embeddingService, type VectorSpace } from "@main/services/embedding";
import { INFRINGEMENT_MATCH, INFRINGEMENT_PRESETS } from "@shared/constants";
import { AppError, errorMessage } from "@shared/errors";
import { type Limited, limitConcurrency } from "@shared/limit-concurrency";
import type { InfringementParams, InfringementResultItem } from "@shared/types";
import { phashHexOf } from "../library/risk-images";
import { reopenIfOverruled } from "../review/service";
import * as riskStore from "../risk-store";
import {
  type CloudEvidence,
  completeCloudEvidence,
  type Moderation,
  storedCloudEvidence,
} from "./cloud-evidence";
import { DesignFile } from "./design-file";
import { LocalMatcher } from "./local-match";
import type { CachedInfringementResult } from "./rules";
import { conclusionOf, coverageOf, hasHighLocal, isLocalSignal } from "./rules";

type Stored = CachedInfringementResult | null;
type LocalEvidence = Pick<CachedInfringementResult, "findings" | "signals" | "phash" | "riskRevision">;

/** No revision of the library, so a result that carries it is compared again. */
const NO_REVISION = 0;

/** Checks the designs of one run, and stores each result as soon as it has it. */
export class Checker {
  readonly batchId = randomUUID();
  readonly revision = riskStore.revision();
  readonly localEntries = riskStore.countEffectiveEntries();
  /** Once for each finding and each keyword signal of a fresh comparison. */
  readonly hitEntryIds: number[] = [];

  /** Set when a paid result could not be stored. Nothing more is paid for then: the next check would pay again. */
  storeFailure: AppError | null = null;

  private readonly matcher: LocalMatcher | null;
  /** A stored result does not say by which thresholds it was made, so only the standard ones are reused. */
  private readonly isStandard: boolean;
  private readonly turnsByContent = new Map<string, Limited>();
  private readonly paidContents = new Set<string>();

  constructor(
    private readonly params: InfringementParams,
    private readonly cloud: Moderation | null,
    vectorSpace: VectorSpace | null,
  ) {
    const thresholds = INFRINGEMENT_PRESETS[params.preset ?? "standard"] ?? INFRINGEMENT_MATCH;
    this.isStandard = thresholds === INFRINGEMENT_MATCH;
    this.matcher = params.local && this.localEntries > 0 ? new LocalMatcher(thresholds, vectorSpace) : null;
  }

  get isLocallyCovered(): boolean {
    return this.matcher !== null;
  }

  async check(path: string): Promise<InfringementResultItem> {
    const file = await DesignFile.open(path);
    const { sha256 } = file;
    // Copies of one design take turns. Side by side both would pay, and the later save would erase the earlier.
    const inTurn = this.turnsByContent.get(sha256) ?? limitConcurrency(1);
    this.turnsByContent.set(sha256, inTurn);
    return inTurn(() => this.checkContent(file));
  }

  private async checkContent(file: DesignFile): Promise<InfringementResultItem> {
    const { path, sha256 } = file;
    const filename = basename(path);
    const reused = this.params.incremental && riskStore.getCurrentResult(sha256);
    if (reused) return { ...reused, path, filename };
    const stored = riskStore.getCachedResult(sha256);

    const local = await this.gatherLocal(path, sha256, stored);
    await file.assertUnchanged();
    const cloud = await this.gatherCloud(file, stored, local);

    const findings = [...local.findings, ...cloud.findings];
    const signals = [...local.signals, ...cloud.signals];
    // Of a file that cannot be decoded only the bytes were compared, which can condemn it but not clear it.
    const wasCompared = this.isLocallyCovered && (local.phash !== null || local.findings.length > 0);
    const coverage = coverageOf(wasCompared, cloud.isCovered);
    const conclusion = conclusionOf(coverage, findings);
    const result = { sha256, phash: local.phash, conclusion, coverage, findings, signals };
    this.save({
      ...result,
      filePath: path,
      cloudCalled: cloud.wasCalled || cloud.cloudRaw !== null || (stored?.cloudCalled ?? false),
      cloudRaw: cloud.cloudRaw,
      riskRevision: local.riskRevision,
      batchId: this.batchId,
    });
    reopenIfOverruled(result, stored);
    const review = riskStore.getReview(sha256);
    return { path, filename, ...result, cloudCalled: cloud.wasCalled, fromCache: false, review };
  }

  private save(result: Parameters<typeof riskStore.saveResult>[0]): void {
    try {
      riskStore.saveResult(result);
    } catch (error) {
      if (!this.cloud && !embeddingService.usesCloud()) throw error;
      const message = `检测结果无法保存，已停止检测，以免继续产生云端费用：${errorMessage(error)}`;
      this.storeFailure = new AppError("E_FS_WRITE", message);
      throw this.storeFailure;
    }
  }

  private async gatherLocal(path: string, sha256: string, stored: Stored): Promise<LocalEvidence> {
    const kept = storedLocalEvidence(stored);
    if (!this.matcher) return kept;

    // Never taken from the store: they belong to the file's name, and a copy may have another.
    const signals = this.matcher.matchKeywords(basename(path));
    const isCurrent = kept.riskRevision !== NO_REVISION && kept.riskRevision === this.revision;
    if (isCurrent && this.isStandard && !this.params.forceCloud) {
      return { ...kept, signals, phash: kept.phash ?? (await phashHexOf(path)) };
    }

    const { findings, phash, failure, isComplete } = await this.matcher.matchLocal(path, sha256);
    this.hitEntryIds.push(...[...findings, ...signals].flatMap(({ entryId }) => entryId ?? []));
    return {
      findings,
      signals: failure ? [failure, ...signals] : signals,
      phash,
      riskRevision: this.isStandard && isComplete ? this.revision : NO_REVISION,
    };
  }

  private async gatherCloud(file: DesignFile, stored: Stored, local: LocalEvidence): Promise<CloudEvidence> {
    const kept = storedCloudEvidence(stored);
    const { forceCloud = false } = this.params;
    // Whoever forces a check is not held back by a local finding of an earlier one.
    const isSettled = hasHighLocal(local.findings) && (this.isLocallyCovered || !forceCloud);
    if (!this.cloud || isSettled) return kept;
    if (this.storeFailure) throw this.storeFailure;

    const isForced = forceCloud && !this.paidContents.has(file.sha256);
    const evidence = await completeCloudEvidence(kept, () => file.readForUpload(), {
      ...this.cloud,
      isForced,
    });
    if (evidence.wasCalled) this.paidContents.add(file.sha256);
    return evidence;
  }
}

function storedLocalEvidence(stored: Stored): LocalEvidence {
  return {
    findings: stored?.findings.filter(({ source }) => source !== "cloud") ?? [],
    signals: stored?.signals.filter(isLocalSignal) ?? [],
    phash: stored?.phash ?? null,
    riskRevision: stored?.riskRevision ?? NO_REVISION,
  };
}
