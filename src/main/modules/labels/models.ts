// What the labeller knows of each label.

import { forEachInSlices, TimeSlice } from "@main/lib/time-slice";
import { embeddingService } from "@main/services/embedding";
import { getLibraryGeneration } from "@main/services/library-generation";
import { logWarn } from "@main/services/logger";
import { vectorStore } from "@main/services/vector";
import { errorMessage } from "@shared/errors";
import { labelDescription, textModeCtx } from "@shared/label-terms";
import { embedDescription } from "./descriptions";
import { type Examples, measureLikeness } from "./likeness";
import { type AiEnabledLabel, type ExampleTable, labelsRepository } from "./repository";
import { calibrateFloor, type LabelModel, TEXT_FLOOR } from "./rules";
import { getThreshold } from "./threshold";

let latest: { basis: unknown[]; models: Promise<LabelModel[]> } | undefined;

/**
 * For suggestions. One load serves all who ask, until something changes: a seller opens ten designs in as many
 * seconds, and a large library has thousands of examples.
 */
export function currentLabelModels(): Promise<LabelModel[]> {
  // Every load of a model makes a new capability record.
  const basis = [getLibraryGeneration(), getThreshold(), embeddingService.getCapability()];
  if (!latest?.basis.every((value, index) => value === basis[index])) {
    const models = loadLabelModels();
    latest = { basis, models };
    models.catch(() => {
      latest = undefined;
    });
  }
  return latest.models;
}

/** One model for each AI-enabled label that has been taught, by examples or else by a description. */
export async function loadLabelModels(
  labelIds?: number[],
  threshold = getThreshold(),
): Promise<LabelModel[]> {
  const labels = listWantedLabels(labelIds);
  const examples = await readVectorsByLabel("image_labels", labels);
  const negatives = await readVectorsByLabel("label_negative_examples", labels);

  const time = new TimeSlice();
  const exemplarModels: LabelModel[] = [];
  const encodings: Promise<LabelModel | null>[] = [];
  for (const label of labels) {
    await time.yieldIfSpent();
    const pos = examples.get(label.id) ?? new Map();
    const neg = [...(negatives.get(label.id)?.values() ?? [])];
    if (pos.size > 0) {
      const floor = calibrateFloor(await measureLikeness(label.id, pos, time), threshold);
      exemplarModels.push({ label, mode: "exemplar", pos: [...pos.values()], neg, floor });
    } else {
      encodings.push(buildTextModel(label, neg));
    }
  }
  const textModels = await Promise.all(encodings);
  return [...exemplarModels, ...textModels.filter((model) => model !== null)];
}

/** For a run that finds no model: what the user can do about it. */
export async function explainMissingModels(labelIds?: number[]): Promise<string> {
  const labels = listWantedLabels(labelIds);
  if (labels.length === 0) return "没有可以自动打的标签：所有标签都是「纯手动」。请先给标签选一种教法";
  const pairs = await labelsRepository.listPairsByLabels(
    "image_labels",
    labels.map(({ id }) => id),
  );
  if (pairs.length > 0) return "示例图都还没有识别，AI 学不到东西。请先做一次「同步盘点」，再来打标";

  const textMode = textModeCtx(embeddingService.getCapability());
  if (labels.some((label) => labelDescription(label, textMode)))
    return "标签的一句话描述没能识别，请检查「设置 → 智能功能」里的识别能力后再试";
  if (labels.some(({ textPrompt }) => textPrompt?.trim()))
    return "当前识别组件看不懂一句话描述。请到「设置 → 智能功能」下载「一句话打标」组件，或到图库给几张图贴上标签当示例";
  return "还没有教过的标签。请先到图库给几张图贴上标签当示例，或给标签写一句画面描述";
}

function listWantedLabels(labelIds?: number[]): AiEnabledLabel[] {
  return labelsRepository
    .listAiEnabledLabels()
    .filter(({ id }) => !labelIds?.length || labelIds.includes(id));
}

/** Images without a vector are left out. */
async function readVectorsByLabel(
  table: ExampleTable,
  labels: AiEnabledLabel[],
): Promise<Map<number, Examples>> {
  const byLabel = new Map<number, Map<number, Float32Array>>(labels.map(({ id }) => [id, new Map()]));
  const pairs = await labelsRepository.listPairsByLabels(table, [...byLabel.keys()]);

  const vectors = new Map<number, Float32Array>();
  for await (const slice of vectorStore.readSlices(pairs.map(({ imageId }) => imageId))) {
    for (const [imageId, vec] of slice) vectors.set(imageId, vec);
  }
  await forEachInSlices(pairs, ({ imageId, labelId }) => {
    const vec = vectors.get(imageId);
    if (vec) byLabel.get(labelId)?.set(imageId, vec);
  });
  return byLabel;
}

/** Never fails: a label whose description cannot be encoded takes no part, and the others go on. */
async function buildTextModel(label: AiEnabledLabel, neg: Float32Array[]): Promise<LabelModel | null> {
  const description = labelDescription(label, textModeCtx(embeddingService.getCapability()));
  if (!description) return null;
  try {
    return { label, mode: "text", pos: [await embedDescription(description)], neg, floor: TEXT_FLOOR };
  } catch (error) {
    // A cloud may answer again by the next suggestion.
    latest = undefined;
    logWarn("MAIN", `[ai-label] 标签「${label.name}」描述词编码失败，跳过零样本：${errorMessage(error)}`);
    return null;
  }
}
