// Compares one design with the risk library: by content, by composition, by look, and by file name.

import { inBatches } from "@main/lib/in-batches";
import { forEachInSlices } from "@main/lib/time-slice";
import { dedupeService } from "@main/modules/dedupe";
import { isSameSpace, type VectorSpace } from "@main/services/embedding";
import {
  compositionDistance,
  computeCompositions,
  computePHash,
  HASH_BITS,
  hammingDistance,
  phashToHex,
} from "@main/services/hash";
import { cosineSimilarity } from "@main/services/vector";
import { comparable } from "@shared/compare-text";
import type { InfringementMatchThresholds } from "@shared/constants";
import { errorMessage } from "@shared/errors";
import type { InfringementFinding, InfringementSignal } from "@shared/types";
import type { RiskMatchEntry } from "../library/match-repo";
import { embedWithSpace } from "../library/risk-images";
import { cleanKeywords } from "../library/rules";
import * as riskStore from "../risk-store";
import { contentFinding, hitOn, referenceTo } from "./local-findings";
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

interface Neighbour {
  entryId: number;
  similarity: number;
}

type Fingerprints = Pick<RiskMatchEntry, "phash" | "compositions">;

/** So that one design's card is not flooded. */
const MAX_FINDINGS_PER_KIND = 5;
const VECTORS_PER_READ = 64;

/** The hash of a picture without edges, which is how anything black on transparency decodes. */
const BLANK_PHASH = 0n;

/** The risk library as it was when a check began. */
export class LocalMatcher {
  private readonly index = riskStore.loadMatchIndex();
  private readonly entryById = new Map(this.index.map((entry) => [entry.id, entry]));
  private readonly keywordsByEntry = this.index.map((entry) => ({ entry, keywords: keywordsOf(entry) }));
  /** With no vector in the library, embedding a design would cost time, or money, for nothing. */
  private readonly hasVectors = riskStore.hasEmbeddings();
  private vectors: Promise<[entryId: number, vector: Float32Array][]> | null = null;

  /** `space` is that of the loaded model and of the library's vectors; null without a model. */
  constructor(
    private readonly thresholds: InfringementMatchThresholds,
    private readonly space: VectorSpace | null,
  ) {}

  async matchLocal(path: string, sha256: string): Promise<LocalMatch> {
    const [hashing, search] = await Promise.allSettled([
      fingerprintsOf(path),
      this.findNeighbours(path, sha256),
    ]);
    const design = hashing.status === "fulfilled" ? hashing.value : { phash: null, compositions: [] };
    const { phash } = design;
    const neighbours = search.status === "fulfilled" ? search.value : [];

    let failure: InfringementSignal | null = null;
    if (hashing.status === "rejected") failure = localFailureNote(errorMessage(hashing.reason));
    else if (search.status === "rejected")
      failure = localFailureNote(`没能比对画面：${errorMessage(search.reason)}`);
    else if (this.isBlindTo(design)) failure = bytesOnlyNote();

    return {
      findings: [
        ...this.matchContent(sha256),
        ...this.matchComposition(design),
        ...this.matchVector(neighbours),
      ],
      phash: phash === null ? null : phashToHex(phash),
      failure,
      isComplete: !failure && (this.space !== null || !this.hasVectors),
    };
  }

  matchKeywords(filename: string): InfringementSignal[] {
    const name = comparable(filename);
    const signals: InfringementSignal[] = [];
    for (const { entry, keywords } of this.keywordsByEntry) {
      const keyword = keywords.find(({ sought }) => name.includes(sought))?.keyword;
      if (!keyword) continue;
      const label = `文件名命中「${keyword}」`;
      signals.push({ type: "keyword", label, ...referenceTo(entry), detail: entry.description });
      if (signals.length === MAX_FINDINGS_PER_KIND) break;
    }
    return signals;
  }

  /** Whether there is a picture in the library of which neither hashes nor vectors can tell if it is this one. */
  private isBlindTo(design: Fingerprints): boolean {
    if (design.phash !== BLANK_PHASH) return false;
    return this.index.some(
      (entry) =>
        entry.imagePath && !(this.space && entry.hasEmbedding) && distanceBetween(design, entry) === null,
    );
  }

  /** Nearest first. */
  private async findNeighbours(path: string, sha256: string): Promise<Neighbour[]> {
    if (!this.space || !this.hasVectors) return [];
    const { vec: vector, space } = await recogniseOnce(path, sha256, this.space);
    // Read once a check: searching the table for each design takes several times as long as comparing.
    this.vectors ??= this.readVectors();
    const vectors = await this.vectors;
    if (!isSameSpace(space, this.space) || !riskStore.holdsVectorSpace(space))
      throw new Error("检测期间更换了模型，请重新检测");
    return vectors
      .map(([entryId, entryVector]) => ({ entryId, similarity: cosineSimilarity(vector, entryVector) }))
      .filter(({ similarity }) => similarity >= this.thresholds.vectorThreshold)
      .sort((a, b) => b.similarity - a.similarity)
      .slice(0, this.thresholds.topK);
  }

  private async readVectors(): Promise<[entryId: number, vector: Float32Array][]> {
    const ids = this.index.filter(({ hasEmbedding }) => hasEmbedding).map(({ id }) => id);
    const vectors: [number, Float32Array][] = [];
    await forEachInSlices(inBatches(ids, VECTORS_PER_READ), (batch) => {
      vectors.push(...riskStore.readEmbeddings(batch));
    });
    return vectors;
  }

  private matchContent(sha256: string): InfringementFinding[] {
    const entry = this.index.find((candidate) => candidate.sha256 === sha256);
    return entry ? [contentFinding(entry)] : [];
  }

  private matchComposition(design: Fingerprints): InfringementFinding[] {
    const { phashThreshold, phashHigh } = this.thresholds;
    const near: { entry: RiskMatchEntry; distance: number }[] = [];
    for (const entry of this.index) {
      const distance = distanceBetween(design, entry);
      if (distance !== null && distance <= phashThreshold) near.push({ entry, distance });
    }
    return near
      .sort((a, b) => a.distance - b.distance)
      .slice(0, MAX_FINDINGS_PER_KIND)
      .map(({ entry, distance }) => ({
        ...hitOn(entry, distance <= phashHigh),
        source: "phash",
        label: "与风险库图片构图近似",
        similarity: 1 - distance / HASH_BITS,
      }));
  }

  private matchVector(neighbours: Neighbour[]): InfringementFinding[] {
    return neighbours.slice(0, MAX_FINDINGS_PER_KIND).flatMap(({ entryId, similarity }) => {
      const entry = this.entryById.get(entryId);
      if (!entry) return [];
      const label = "与风险库图片视觉近似";
      return {
        ...hitOn(entry, similarity >= this.thresholds.vectorHigh),
        source: "vector",
        label,
        similarity,
      };
    });
  }
}

/** With the form in which a file name is searched for each. */
function keywordsOf({ keywords }: RiskMatchEntry): { keyword: string; sought: string }[] {
  // An earlier version stored a list with Chinese commas as one keyword, which no file name contains.
  const given = cleanKeywords(keywords.flatMap((keyword) => keyword.split(/[、，]/)));
  return given.map((keyword) => ({ keyword, sought: comparable(keyword) }));
}

/** A batch is often checked for duplicates before and imported afterwards, and a cloud is paid for each vector. */
async function recogniseOnce(path: string, sha256: string, current: VectorSpace) {
  const known = dedupeService.vectorCache.get(sha256);
  if (known && isSameSpace(known.space, current)) return known;
  const { vector: vec, space } = await embedWithSpace(path);
  dedupeService.vectorCache.set(sha256, { vec, space });
  return { vec, space };
}

async function fingerprintsOf(path: string): Promise<Fingerprints> {
  const [phash, compositions] = await Promise.all([computePHash(path), computeCompositions(path)]);
  return { phash, compositions };
}

/** Null where there is nothing to compare. */
function distanceBetween(design: Fingerprints, entry: Fingerprints): number | null {
  if (entry.compositions.length > 0) return compositionDistance(design.compositions, entry.compositions);
  // Of an entry whose picture is lost, the hash is left. A blank one would condemn all black ink for one logo.
  return design.phash && entry.phash ? hammingDistance(design.phash, entry.phash) : null;
}
