// What the labeller knows of each label. It is read anew for every call, so a new example counts at once.

import { forEachInSlices, TimeSlice } from "@main/lib/time-slice";
import { embeddingService } from "@main/services/embedding";
import { logWarn } from "@main/services/logger";
import { vectorStore } from "@main/services/vector";
import { errorMessage } from "@shared/errors";
import { labelDescription, textModeCtx } from "@shared/label-terms";
import { measureLikeness } from "./likeness";
import { type AiEnabledLabel, type ExampleTable, labelsRepository } from "./repository";
import { calibrateFloor, type LabelModel } from "./rules";
import { getThreshold } from "./threshold";

/** One model for each AI-enabled label that has been taught, by examples or else by a description. */
export async function loadLabelModels(
  labelIds?: number[],
  threshold = getThreshold(),
): Promise<LabelModel[]> {
  const labels = labelsRepository
    .listAiEnabledLabels()
    .filter(({ id }) => !labelIds?.length || labelIds.includes(id));
  const examples = await readVectorsByLabel("image_labels", labels);
  const negatives = await readVectorsByLabel("label_negative_examples", labels);

  const time = new TimeSlice();
  const exemplarModels: LabelModel[] = [];
  const encodings: Promise<LabelModel | null>[] = [];
  for (const label of labels) {
    await time.yieldIfSpent();
    const pos = examples.get(label.id) ?? [];
    const neg = negatives.get(label.id) ?? [];
    if (pos.length > 0) {
      const floor = calibrateFloor(await measureLikeness(label.id, pos, time), threshold);
      exemplarModels.push({ label, mode: "exemplar", pos, neg, floor });
    } else {
      encodings.push(buildTextModel(label, neg, threshold));
    }
  }
  const textModels = await Promise.all(encodings);
  return [...exemplarModels, ...textModels.filter((model) => model !== null)];
}

/** Images without a vector are left out. */
async function readVectorsByLabel(table: ExampleTable, labels: AiEnabledLabel[]) {
  const byLabel = new Map<number, Float32Array[]>(labels.map(({ id }) => [id, []]));
  const pairs = await labelsRepository.listPairsByLabels(table, [...byLabel.keys()]);

  const vectors = new Map<number, Float32Array>();
  for await (const slice of vectorStore.readSlices(pairs.map(({ imageId }) => imageId))) {
    for (const [imageId, vec] of slice) vectors.set(imageId, vec);
  }
  await forEachInSlices(pairs, ({ imageId, labelId }) => {
    const vec = vectors.get(imageId);
    if (vec) byLabel.get(labelId)?.push(vec);
  });
  return byLabel;
}

/** Never fails: a label whose description cannot be encoded takes no part, and the others go on. */
async function buildTextModel(
  label: AiEnabledLabel,
  neg: Float32Array[],
  floor: number,
): Promise<LabelModel | null> {
  const description = labelDescription(label, textModeCtx(embeddingService.getCapability()));
  if (!description) return null;
  try {
    return { label, mode: "text", textVec: await embeddingService.embedText(description), neg, floor };
  } catch (error) {
    logWarn("MAIN", `[ai-label] 标签「${label.name}」描述词编码失败，跳过零样本：${errorMessage(error)}`);
    return null;
  }
}
