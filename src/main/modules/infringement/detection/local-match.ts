// Compares one design with the risk library: by content, by composition, by look, and by file name.

import { isSameSpace, type VectorSpace } from "@main/services/embedding";
import {
  computeGroundPHashes,
  computePHash,
  hammingDistance,
  phashSimilarity,
  phashToHex,
} from "@main/services/hash";
import type { InfringementMatchThresholds } from "@shared/constants";
import { errorMessage } from "@shared/errors";
import type { InfringementFinding, InfringementSignal } from "@shared/types";
import type { RiskMatchEntry, RiskVectorHit } from "../library/match-repo";
import { embedWithSpace } from "../library/risk-images";
import { capLevelByEntryVerdict, effectiveVerdict } from "../library/rules";
import { riskStore } from "../risk-store";
import { bytesOnlyNote, localFailureNote } from "./rules";

export interface LocalMatch {
  findings: InfringementFinding[];
  /** Null for a file that cannot be decoded. */
  phash: string | null;
  /** Says which kind of evidence was lost to a failure. */
  failure: InfringementSignal | null;
  /** False when the next check may find more: after a failure, or when the model is back. */
  isComplete: boolean;
}

type Hashes = Pick<RiskMatchEntry, "phash" | "groundPHashes">;

/** So that one design's card is not flooded. */
const MAX_FINDINGS_PER_KIND = 5;

/**
 * The hash of a picture without edges, which is how anything black on transparency decodes. It says nothing
 * about the design: one black logo in the library would condemn them all.
 */
const BLANK_PHASH = 0n;

/** The risk library as it was when a check began. */
export class LocalMatcher {
  private readonly index = riskStore.loadMatchIndex();
  private readonly entryById = new Map(this.index.map((entry) => [entry.id, entry]));
  private readonly pictures = this.index.map((entry) => ({ entry, hashes: tellingHashes(entry) }));
  /** With no vector in the library, embedding a design would cost time, or money, for nothing. */
  private readonly hasVectors = riskStore.hasEmbeddings();

  /** `space` is that of the loaded model and of the library's vectors; null without a model. */
  constructor(
    private readonly thresholds: InfringementMatchThresholds,
    private readonly space: VectorSpace | null,
  ) {}

  async matchLocal(path: string, sha256: string): Promise<LocalMatch> {
    const [hashing, search] = await Promise.allSettled([hashesOf(path), this.findNeighbours(path)]);
    const hashes = hashing.status === "fulfilled" ? hashing.value : { phash: null, groundPHashes: [] };
    const { phash } = hashes;
    const neighbours = search.status === "fulfilled" ? search.value : [];

    let failure: InfringementSignal | null = null;
    if (hashing.status === "rejected")
      failure = localFailureNote(`图片无法解码：${errorMessage(hashing.reason)}`);
    else if (search.status === "rejected")
      failure = localFailureNote(`向量比对失败：${errorMessage(search.reason)}`);
    else if (this.isBlindTo(hashes)) failure = bytesOnlyNote();

    return {
      findings: [...this.matchContent(sha256), ...this.matchPHash(hashes), ...this.matchVector(neighbours)],
      phash: phash === null ? null : phashToHex(phash),
      failure,
      isComplete: !failure && (this.space !== null || !this.hasVectors),
    };
  }

  matchKeywords(filename: string): InfringementSignal[] {
    const name = filename.toLowerCase();
    const signals: InfringementSignal[] = [];
    for (const entry of this.index) {
      const keyword = entry.keywords.find((word) => word.trim() && name.includes(word.trim().toLowerCase()));
      if (!keyword) continue;
      const label = `文件名命中「${keyword.trim()}」`;
      signals.push({ type: "keyword", label, ...referenceTo(entry), detail: entry.description });
      if (signals.length === MAX_FINDINGS_PER_KIND) break;
    }
    return signals;
  }

  /** Whether there is a picture in the library of which neither hashes nor vectors can tell if it is this one. */
  private isBlindTo(design: Hashes): boolean {
    if (design.phash !== BLANK_PHASH) return false;
    const isBlank = tellingHashes(design).length === 0;
    return this.pictures.some(
      ({ entry, hashes }) =>
        entry.imagePath && !(this.space && entry.hasEmbedding) && (isBlank || hashes.length === 0),
    );
  }

  private async findNeighbours(path: string): Promise<RiskVectorHit[]> {
    if (!this.space || !this.hasVectors) return [];
    const { vector, space } = await embedWithSpace(path);
    if (!isSameSpace(space, this.space) || !riskStore.holdsVectorSpace(space))
      throw new Error("检测期间更换了模型，请重新检测");
    return riskStore.searchVector(vector, this.thresholds.topK);
  }

  private matchContent(sha256: string): InfringementFinding[] {
    const entry = this.index.find((candidate) => candidate.sha256 === sha256);
    if (!entry) return [];
    const label =
      effectiveVerdict(entry) === "suspect"
        ? "与疑似风险库图片完全相同（SHA-256）"
        : "与风险库图片完全相同（SHA-256）";
    return [{ ...hitOn(entry, true), source: "sha256", label, confidence: 100, similarity: 1 }];
  }

  /** Either side may be the transparent one, so the nearest pair of their hashes counts. */
  private matchPHash(design: Hashes): InfringementFinding[] {
    const { phashThreshold, phashHigh } = this.thresholds;
    const own = tellingHashes(design);
    const near: { entry: RiskMatchEntry; distance: number; similarity: number }[] = [];
    for (const { entry, hashes } of this.pictures) {
      let nearest = { distance: phashThreshold + 1, similarity: 0 };
      for (const a of own) {
        for (const b of hashes) {
          const distance = hammingDistance(a, b);
          if (distance < nearest.distance) nearest = { distance, similarity: phashSimilarity(a, b) };
        }
      }
      if (nearest.distance <= phashThreshold) near.push({ entry, ...nearest });
    }
    return near
      .sort((a, b) => a.distance - b.distance)
      .slice(0, MAX_FINDINGS_PER_KIND)
      .map(({ entry, distance, similarity }) => ({
        ...hitOn(entry, distance <= phashHigh),
        source: "phash",
        label: `与风险库图片构图近似（pHash 距离 ${distance}）`,
        similarity,
      }));
  }

  private matchVector(neighbours: RiskVectorHit[]): InfringementFinding[] {
    const { vectorThreshold, vectorHigh } = this.thresholds;
    return neighbours
      .filter(({ similarity }) => similarity >= vectorThreshold)
      .slice(0, MAX_FINDINGS_PER_KIND)
      .flatMap(({ entryId, similarity }) => {
        const entry = this.entryById.get(entryId);
        if (!entry) return [];
        const label = "与风险库图片视觉近似（CLIP 向量）";
        return { ...hitOn(entry, similarity >= vectorHigh), source: "vector", label, similarity };
      });
  }
}

async function hashesOf(path: string): Promise<Hashes> {
  const [phash, groundPHashes] = await Promise.all([computePHash(path), computeGroundPHashes(path)]);
  return { phash, groundPHashes };
}

function tellingHashes({ phash, groundPHashes }: Hashes): bigint[] {
  return [...new Set([phash, ...groundPHashes])]
    .filter((hash) => hash !== null)
    .filter((hash) => hash !== BLANK_PHASH);
}

function hitOn(entry: RiskMatchEntry, isClose: boolean) {
  return {
    riskLevel: capLevelByEntryVerdict(isClose ? "high" : "medium", effectiveVerdict(entry)),
    ...referenceTo(entry),
    entryDesc: entry.description,
    description: null,
    confidence: null,
  };
}

function referenceTo({ category, id, title, imagePath }: RiskMatchEntry) {
  return { category, entryId: id, entryTitle: title, entryImage: imagePath };
}
