// The AI labeller: suggests labels for one image, or puts them on many.

import { TimeSlice } from "@main/lib/time-slice";
import { holdsHostCopy } from "@main/services/connection-state";
import { assertVectorsAgree } from "@main/services/embedding";
import { vectorStore } from "@main/services/vector";
import type { AiRunRequest, AiRunSummary, LabelSuggestion } from "@shared/types";
import { loadLabelModels } from "./models";
import { type AiLink, labelsRepository } from "./repository";
import { type LabelModel, pickLabels, type ScoredCandidate, scoreLabel } from "./rules";

const DEFAULT_SUGGESTION_LIMIT = 5;
/** An image may get any number of labels, so a slice of images can bring thousands of links. */
const LINKS_PER_WRITE = 500;

export async function aiSuggest(
  imageId: number,
  limit = DEFAULT_SUGGESTION_LIMIT,
): Promise<LabelSuggestion[]> {
  // The examples would be the host's images that happen to have the ids of this machine's.
  if (holdsHostCopy()) return [];
  const vectors = vectorStore.getMany([imageId]);
  if (vectors.size === 0) return [];
  assertVectorsAgree();

  const picks = await pickNewLabels(vectors, await loadLabelModels(), new TimeSlice());
  return picks.slice(0, limit).map(({ label, confidence }) => ({
    labelId: label.id,
    name: label.name,
    color: label.color,
    confidence,
  }));
}

/** Only ever adds links. Other requests are served while it runs, and what it has written stays if it fails. */
export async function aiRun({ ids, labelIds, threshold }: AiRunRequest): Promise<AiRunSummary> {
  assertVectorsAgree();
  const time = new TimeSlice();
  const models = await loadLabelModels(labelIds, threshold);
  if (models.length === 0) return { scanned: 0, applied: 0, skippedNoVector: 0 };

  const targets = ids?.length ? ids : await labelsRepository.listVectorOkImageIds();
  let scored = 0;
  let applied = 0;
  for await (const vectors of vectorStore.readSlices(targets)) {
    applied += await writeLinks(await pickNewLabels(vectors, models, time), time);
    scored += vectors.size;
  }
  return { scanned: targets.length, applied, skippedNoVector: targets.length - scored };
}

export function aiClear(): Promise<number> {
  return labelsRepository.clearAiLabels();
}

/** Image by image, best first. A label that an image carries, or that was taken off it, does not compete. */
async function pickNewLabels(
  vectors: Map<number, Float32Array>,
  models: LabelModel[],
  time: TimeSlice,
): Promise<AiLink[]> {
  const settledLabelIds = readSettledLabelIds([...vectors.keys()]);
  const picks: AiLink[] = [];
  for (const [imageId, vec] of vectors) {
    const settled = settledLabelIds.get(imageId);
    const candidates: ScoredCandidate[] = [];
    for (const model of models) {
      if (!settled?.has(model.label.id)) candidates.push(scoreLabel(model, vec));
      if (time.isSpent) await time.yieldIfSpent();
    }
    picks.push(...pickLabels(candidates).map((pick) => ({ imageId, ...pick })));
  }
  return picks;
}

/** By image: the labels that it carries, and those that were taken off it. */
function readSettledLabelIds(imageIds: number[]): Map<number, Set<number>> {
  const settled = new Map(imageIds.map((imageId) => [imageId, new Set<number>()]));
  const pairs = [
    ...labelsRepository.listExistingPairs(imageIds),
    ...labelsRepository.listNegativePairs(imageIds),
  ];
  for (const { imageId, labelId } of pairs) settled.get(imageId)?.add(labelId);
  return settled;
}

async function writeLinks(links: AiLink[], time: TimeSlice): Promise<number> {
  let written = 0;
  for (let start = 0; start < links.length; start += LINKS_PER_WRITE) {
    await time.yieldIfSpent();
    written += labelsRepository.insertAiLabels(links.slice(start, start + LINKS_PER_WRITE));
  }
  return written;
}
