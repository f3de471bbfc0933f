// How the AI labeller decides. Nothing here reads or writes anything.

import { cosineSimilarity } from "@main/services/vector";
import { DEFAULT_THRESHOLDS } from "@shared/constants";
import { DEFAULT_THRESHOLD } from "@shared/label-terms";
import type { AiEnabledLabel } from "./repository";

/** What the labeller knows of one label, for the length of one call. */
export interface LabelModel {
  label: AiEnabledLabel;
  /** Taught by pictures, or by a sentence alone. */
  mode: LabelMode;
  /** The examples, or the sentence. */
  pos: Float32Array[];
  /** The images from which the user has taken the label off. */
  neg: Float32Array[];
  /** The least score that passes. */
  floor: number;
}

type LabelMode = "exemplar" | "text";

/** The mean and the standard deviation of the similarities between a label's examples; NaN with only one. */
export interface Likeness {
  exampleCount: number;
  mean: number;
  sigma: number;
}

/** How well one label fits one image. */
export interface ScoredCandidate extends Pick<LabelModel, "label" | "mode" | "floor"> {
  score: number;
  /** The similarity to the nearest negative example; −1 without any. */
  negSim: number;
}

export interface PickedLabel {
  label: AiEnabledLabel;
  confidence: number;
}

/** So many of the nearest examples make the score. */
export const TOP_K = 3;
const TWO_EX_MARGIN = 0.08;
const INTRA_SIGMA_CLAMP = 0.12;
const FLOOR_SHIFT_PER_THRESHOLD = 0.5;
const NEG_MARGIN = 0.03;
/** Any two pictures are more alike than a picture and a sentence, so this one is no margin. */
const NEG_SIMILARITY_TEXT = DEFAULT_THRESHOLDS.gray;
const ABS_FLOOR = 0.35;
/**
 * CLIP models put a sentence at 0.2 to 0.35 from any picture, and at more than this from one that it describes.
 * The strictness that the user sets is on the scale of pictures, so it has no say here.
 */
export const TEXT_FLOOR = 0.26;
const RELATIVE_MARGIN = 0.07;

/** An image must be about as like the examples as they are like each other. */
export function calibrateFloor({ exampleCount, mean, sigma }: Likeness, threshold: number): number {
  if (exampleCount === 1) return threshold;
  const margin = exampleCount === 2 ? TWO_EX_MARGIN : Math.min(sigma, INTRA_SIGMA_CLAMP);
  return mean - margin + (threshold - DEFAULT_THRESHOLD) * FLOOR_SHIFT_PER_THRESHOLD;
}

export function scoreLabel(model: LabelModel, vec: Float32Array): ScoredCandidate {
  const { label, mode, floor, neg } = model;
  const score = meanOfNearest(model.pos, vec);
  const negSim = neg.reduce((nearest, negative) => Math.max(nearest, cosineSimilarity(vec, negative)), -1);
  return { label, mode, floor, score, negSim };
}

function meanOfNearest(examples: Float32Array[], vec: Float32Array): number {
  const nearest = examples
    .map((example) => cosineSimilarity(vec, example))
    .sort((a, b) => b - a)
    .slice(0, TOP_K);
  return nearest.reduce((sum, similarity) => sum + similarity) / nearest.length;
}

/** The labels that one image should get, best first. */
export function pickLabels(candidates: ScoredCandidate[]): PickedLabel[] {
  const passing = candidates.filter((candidate) => !isVetoed(candidate) && reachesFloor(candidate));

  // A picture is never as like a sentence as it is like another picture, so each mode has its own best.
  const best: Record<LabelMode, number> = { exemplar: 0, text: 0 };
  for (const { mode, score } of passing) best[mode] = Math.max(best[mode], score);

  return passing
    .filter(({ mode, score }) => score >= best[mode] - RELATIVE_MARGIN)
    .sort((a, b) => b.score - a.score)
    .map(({ label, score }) => ({ label, confidence: Math.round(score * 1000) / 1000 }));
}

function isVetoed({ mode, score, negSim }: ScoredCandidate): boolean {
  if (mode === "text") return negSim >= NEG_SIMILARITY_TEXT;
  return negSim >= 0 && negSim + NEG_MARGIN >= score;
}

function reachesFloor({ score, ...model }: ScoredCandidate): boolean {
  return score >= leastScore(model);
}

export function leastScore({ mode, floor }: Pick<LabelModel, "mode" | "floor">): number {
  return mode === "text" ? floor : Math.max(floor, ABS_FLOOR);
}
