/*
 * Checks that four features which compare vectors refuse to do so while the stored version is not
 * that of the model in use. Each row of the table gives a name and a call; one body prepares the
 * same library for all of them and expects the same message.
 */
import { openTestDb } from "@kit/db";
import { useTinyModel } from "@kit/models";
import { runTask } from "@kit/tasks";
import { vectorAt } from "@kit/vectors";
import { searchByImage } from "@main/modules/gallery/listing/image-search";
import { aiSuggest, LabelTask } from "@main/modules/labels/labeller";
import { placementRepository } from "@main/modules/placements/repository";
import { storeSpecVersion } from "@main/services/embedding";
import { expect, it } from "vitest";

it.each<[string, () => Promise<unknown>]>([
  ["search by picture", () => searchByImage({ filePath: "/design.png", storeId: 1 })],
  [
    "the check before a reuse",
    () => placementRepository.precheck([1], { storeId: 2, categoryId: 2, groupId: 2 }),
  ],
  ["label suggestions", () => aiSuggest(1)],
  ["a labelling run", () => runTask(new LabelTask({}))],
])("%s refuses while the library has vectors of two models", async (_, compare) => {
  // Each shop has an image with a finished vector, so the refusal cannot come from an empty
  // library or a pending image.
  openTestDb({
    stores: [{ id: 1 }, { id: 2 }],
    categories: [
      { id: 1, store_id: 1 },
      { id: 2, store_id: 2 },
    ],
    groups: [
      { id: 1, store_id: 1, category_id: 1 },
      { id: 2, store_id: 2, category_id: 2 },
    ],
    images: [1, 2].map((id) => ({ id, vector_status: "ok" })),
    placements: [1, 2].map((id) => ({ image_id: id, store_id: id, category_id: id, group_id: id })),
    vec_embeddings: [1, 2].map((rowid) => ({ rowid, embedding: vectorAt(1) })),
  });
  await useTinyModel();
  // Only the recorded version is changed; the vectors themselves stay as they were.
  storeSpecVersion("another model's");

  await expect(compare()).rejects.toThrow("图库还没有全部重新识别");
});
