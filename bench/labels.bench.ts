/*
 * Measures label suggestions and labelling runs while the number of labels and examples grows,
 * then clearing, merging and deleting. Labels are never reset between the steps: the first 100
 * stay, 300 loose ones join them, then one with 2,000 examples, so a later figure includes the
 * earlier labels.
 */
import { installTestShell } from "@kit/shell";
import { runTask } from "@kit/tasks";
import { galleryRepository } from "@main/modules/gallery";
import { aiClear, aiSuggest, LabelTask } from "@main/modules/labels/labeller";
import { bumpLibraryGeneration } from "@main/services/library-generation";
import type { AiRunRequest } from "@shared/types";
import { buildBigLibrary } from "./big-library";
import { heading, report, reportLongRun, reportTime } from "./tools";

const { userDataDir } = installTestShell().info;
const { imageIds } = buildBigLibrary({ vectors: true, userDataDir });
/**
 * The remainder of 99,999 by 200 is 199, while the first 100 labels have examples with remainders
 * 1 to 100. The image therefore looks like none of those examples.
 */
const suggest = () => aiSuggest(99_999);

/**
 * Creates a label and gives it to the example images, from which the labeller then works.
 */
function teach(name: string, exampleIds: number[]): number {
  const { id } = galleryRepository.createLabel({ name });
  galleryRepository.setImagesLabels(exampleIds, [id]);
  return id;
}

async function reportRun(what: string, request: AiRunRequest): Promise<void> {
  const { applied } = await reportLongRun(what, () => runTask(new LabelTask(request)));
  report("  links written", applied.toLocaleString("en"));
}

heading("Labels, 100,000 images");
// Images look alike when their ids are equal modulo 200.
for (let id = 1; id <= 100; id++) teach(`主题 ${id}`, [id, id + 200, id + 400]);
await reportTime("suggestions, 100 labels of 3 examples", suggest);
await reportRun("run over all, 100 labels of 3 examples", {});

// At this strictness a label with one example fits nearly every image, so the run has the most to write.
const looseIds = Array.from({ length: 300 }, (_, index) => teach(`宽泛 ${index}`, [1 + index * 200]));
// The 300 examples are images 1, 201 and so on up to 59,801, which look alike. With 1,000 images
// the run can write up to 300,000 links.
await reportRun("run over 1,000, 300 labels that fit nearly all", {
  ids: imageIds.slice(0, 1000),
  labelIds: looseIds,
  threshold: 0.35,
});
await reportTime("the list of 400 labels with their counts", () => galleryRepository.listLabels(), 50);

/**
 * These are 2,000 of the 100,000 images.
 */
const everyFiftieth = imageIds.filter((id) => id % 50 === 0);
const soldId = teach("出单", everyFiftieth);
await reportLongRun("first suggestions, 401 labels, one of 2,000 examples", suggest);
await reportRun("run over 2,000 with the same labels", { ids: imageIds.slice(0, 2000) });
// Image 7 is no multiple of 50, so it is a new example. The generation is raised by hand before
// the suggestions are asked for again.
galleryRepository.setImagesLabels([7], [soldId]);
bumpLibraryGeneration();
await reportLongRun("suggestions after another example was added", suggest);
await reportLongRun("clearing all those links", aiClear);

const manyId = teach("待审", imageIds.slice(0, 20_000));
// The first label is merged into the second, which then holds both sets of images and is the one
// deleted below.
await reportTime(
  "merging a label of 20,000 images",
  () => galleryRepository.mergeLabels(manyId, soldId),
  50,
  1,
);
await reportTime("deleting a label of 20,000 images", () => galleryRepository.deleteLabel(soldId), 50, 1);
