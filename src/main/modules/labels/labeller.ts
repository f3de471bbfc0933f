// The AI labeller: suggests labels for one image, or puts them on many.

import { inBatches } from "@main/lib/in-batches";
import { TimeSlice, yieldToEventLoop } from "@main/lib/time-slice";
import { assertLocalLibrary, holdsHostCopy } from "@main/services/connection-state";
import { assertVectorsAgree } from "@main/services/embedding";
import type { Task, TaskContext } from "@main/services/task";
import {
  inBlocks,
  MemberSearch,
  type Multiply,
  ROUNDING_MARGIN,
  vectorStore,
  withMatrixProduct,
} from "@main/services/vector";
import { AppError } from "@shared/errors";
import { limitConcurrency } from "@shared/limit-concurrency";
import type { AiRunRequest, AiRunSummary, LabelSuggestion } from "@shared/types";
import { currentLabelModels, explainMissingModels, loadLabelModels } from "./models";
import { type AiLink, labelsRepository } from "./repository";
import { type LabelModel, leastScore, pickLabels, type ScoredCandidate, scoreLabel, TOP_K } from "./rules";

const DEFAULT_SUGGESTION_LIMIT = 5;
/** What the user does meanwhile to the images that come after these still counts. */
const IMAGES_PER_WRITE = 64;
/** An image may get any number of labels, so a batch of images can bring thousands of links. */
const LINKS_PER_WRITE = 500;

/** All who have waited for the same examples go on at the same moment, and would hold the thread together. */
const inTurn = limitConcurrency(1);

interface ComparedImage {
  id: number;
  /** Null where the label cannot pass. The index is the model's among all. */
  score(model: LabelModel, index: number): ScoredCandidate | null;
}

export async function aiSuggest(
  imageId: number,
  limit = DEFAULT_SUGGESTION_LIMIT,
): Promise<LabelSuggestion[]> {
  // The examples would be the host's images that happen to have the ids of this machine's.
  if (holdsHostCopy()) return [];
  const vec = vectorStore.getMany([imageId]).get(imageId);
  if (!vec) return [];
  assertVectorsAgree();

  const models = await currentLabelModels();
  const image: ComparedImage = { id: imageId, score: (model) => scoreLabel(model, vec) };
  const picks = await inTurn(async () => {
    await yieldToEventLoop();
    return pickNewLabels([image], models, new TimeSlice());
  });
  return picks.slice(0, limit).map(({ label, confidence }) => ({
    labelId: label.id,
    name: label.name,
    color: label.color,
    confidence,
  }));
}

/** Only ever adds links, and what it has written stays if it fails or is cancelled. */
export class LabelTask implements Task<AiRunSummary> {
  readonly type = "ai-label";

  constructor(private readonly request: AiRunRequest) {}

  async run(ctx: TaskContext): Promise<AiRunSummary> {
    const { ids, labelIds, threshold } = this.request;
    assertLocalLibrary();
    assertVectorsAgree();
    ctx.progress(0, 0, "正在学习示例图…");
    const models = await loadLabelModels(labelIds, threshold);
    ctx.throwIfCancelled();
    if (models.length === 0) throw new AppError("E_STATE", await explainMissingModels(labelIds));

    const targets = ids?.length ? ids : await labelsRepository.listVectorOkImageIds();
    if (targets.length === 0)
      throw new AppError("E_STATE", "图库里还没有识别好的图片。请先做一次「同步盘点」，再来打标");
    return withMatrixProduct((multiply) => labelAll(targets, models, multiply, ctx));
  }
}

export function aiClear(): Promise<number> {
  return labelsRepository.clearAiLabels();
}

async function labelAll(
  targets: number[],
  models: LabelModel[],
  multiply: Multiply,
  ctx: TaskContext,
): Promise<AiRunSummary> {
  const scanned = targets.length;
  const compare = comparerWith(models, multiply);
  const time = new TimeSlice();
  let scored = 0;
  let applied = 0;
  for await (const block of inBlocks(vectorStore.readSlices(targets))) {
    ctx.throwIfCancelled();
    for (const images of inBatches(await compare(block), IMAGES_PER_WRITE)) {
      ctx.throwIfCancelled();
      applied += await writeLinks(await pickNewLabels(images, models, time), time);
      scored += images.length;
      ctx.progress(scored, scanned, `AI 打标 ${scored}/${scanned}`);
    }
  }
  return { scanned, applied, skippedNoVector: scanned - scored };
}

/** Of all examples only the nearest few count, and the products find them. */
function comparerWith(models: LabelModel[], multiply: Multiply) {
  const examples = new MemberSearch(
    models.map(({ pos }) => pos),
    TOP_K,
    multiply,
  );
  const rejected = new MemberSearch(
    models.map(({ neg }) => neg),
    1,
    multiply,
  );
  return async (images: [imageId: number, vec: Float32Array][]): Promise<ComparedImage[]> => {
    const vectors = images.map(([, vec]) => vec);
    const [positives, negatives] = [await examples.find(vectors), await rejected.find(vectors)];
    return images.map(([id, vec], image) => ({
      id,
      score(model, index) {
        if (positives.meanOf(image, index) < leastScore(model) - ROUNDING_MARGIN) return null;
        const [pos, neg] = [positives.vectorsOf(image, index), negatives.vectorsOf(image, index)];
        return scoreLabel({ ...model, pos, neg }, vec);
      },
    }));
  };
}

/** Image by image, best first. A label that an image carries, or that was taken off it, does not compete. */
async function pickNewLabels(
  images: ComparedImage[],
  models: LabelModel[],
  time: TimeSlice,
): Promise<AiLink[]> {
  const settledLabelIds = readSettledLabelIds(images.map(({ id }) => id));
  const picks: AiLink[] = [];
  for (const { id: imageId, score } of images) {
    const settled = settledLabelIds.get(imageId);
    const candidates: ScoredCandidate[] = [];
    for (const [index, model] of models.entries()) {
      const candidate = settled?.has(model.label.id) ? null : score(model, index);
      if (!candidate) continue;
      candidates.push(candidate);
      if (time.isSpent) await time.yieldIfSpent();
    }
    if (time.isSpent) await time.yieldIfSpent();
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
  for (const batch of inBatches(links, LINKS_PER_WRITE)) {
    await time.yieldIfSpent();
    written += labelsRepository.insertAiLabels(batch);
  }
  return written;
}
