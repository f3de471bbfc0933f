/*
 * Tests the AI labeller on small libraries whose similarities are chosen by hand, so that each
 * expected label and count can be worked out. Suggestions must write nothing, runs must add links
 * and keep them when cancelled, and clearing must spare manual links. The last group changes the
 * database between picking and writing, to show that a run copes with what the user does
 * meanwhile. Rows build up: each openTestDb call within a test adds to the same library.
 */
import { openTestDb, rowsOf } from "@kit/db";
import { failWrites } from "@kit/failing-db";
import { runTask } from "@kit/tasks";
import { vectorAt } from "@kit/vectors";
import { galleryRepository } from "@main/modules/gallery";
import { dbService } from "@main/services/db";
import { bumpLibraryGeneration } from "@main/services/library-generation";
import { TaskCancelledError } from "@main/services/task";
import type { AiRunRequest } from "@shared/types";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { aiClear, aiSuggest, LabelTask } from "./labeller";
import { labelsRepository } from "./repository";

/**
 * Example images are numbered from 1, so this id stays clear of them while a library has fewer
 * than 100 labels.
 */
const TARGET = 100;
const aiRun = (request: AiRunRequest) => runTask(new LabelTask(request));

/** Label n has image n as its one example, which is as similar to the image `TARGET` as the nth number says. */
function openLibrary(...similarities: number[]): void {
  const examples = similarities.map((similarity, index) => ({ id: index + 1, similarity }));
  addImages([...examples, { id: TARGET, similarity: 1 }]);
  openTestDb({
    labels: examples.map(({ id }) => ({ id, created_at: "2025-01-01 00:00:00" })),
    image_labels: examples.map(({ id }) => ({ image_id: id, label_id: id })),
  });
  // The rows went straight into the database, past the gallery's own writes, so the generation is
  // raised by hand.
  bumpLibraryGeneration();
}

function addImages(images: { id: number; similarity: number }[]): void {
  // The vector's rowid is the image id. A run over the whole library also needs the status "ok",
  // as it lists its targets by that.
  openTestDb({
    images: images.map(({ id }) => ({ id, vector_status: "ok" })),
    vec_embeddings: images.map(({ id, similarity }) => ({ rowid: id, embedding: vectorAt(similarity) })),
  });
}

function linksOfTarget(): string[] {
  return galleryRepository.getImageLabels(TARGET).map(({ labelId, source }) => `${labelId} ${source}`);
}

describe("aiSuggest", () => {
  it("names the five best labels, or as many as are asked for, and writes nothing", async () => {
    openLibrary(0.9, 0.91, 0.92, 0.93, 0.94, 0.95);

    // Label 1, at 0.9, is the weakest of six and falls to the default limit of five.
    expect((await aiSuggest(TARGET)).map(({ labelId }) => labelId)).toEqual([6, 5, 4, 3, 2]);
    expect(await aiSuggest(TARGET, 1)).toEqual([
      { labelId: 6, name: "标签6", color: null, confidence: 0.95 },
    ]);
    expect(linksOfTarget()).toEqual([]);
  });

  it("leaves out what the image carries and what was taken off it", async () => {
    openLibrary(0.9, 0.9, 0.9, 0.6);
    galleryRepository.setImagesLabels([TARGET], [1], "manual");
    galleryRepository.setImagesLabels([TARGET], [2, 3], "ai");
    galleryRepository.removeImagesLabels([TARGET], [3], true);

    // Label 4 is the weakest at 0.6, yet it alone is left: 1 and 2 are carried, and 3 was
    // rejected.
    expect(await aiSuggest(TARGET)).toMatchObject([{ labelId: 4 }]);
  });

  it("has nothing to say of an image without a vector", async () => {
    openLibrary(0.9);
    // Image 50 has a row but no vector, so aiSuggest returns before it loads any models.
    openTestDb({ images: [{ id: 50 }] });

    expect(await aiSuggest(50)).toEqual([]);
  });
});

describe("aiRun", () => {
  it("labels every image whose vector is ready, however many they are", async () => {
    openLibrary(1);
    // More than one slice of vectors, and on both sides of the end of a page of ids.
    addImages(Array.from({ length: 300 }, (_, index) => ({ id: 9850 + index, similarity: index % 2 })));
    openTestDb({ images: [{ id: 50, vector_status: "pending" }] });

    // Empty lists mean no restriction. The targets are 300 added images, example 1 and TARGET,
    // which makes 302. Half of the 300 have similarity 1, and with TARGET that gives 151 links;
    // example 1 already carries the label. Image 50 is pending, so it is not even a target and
    // does not count as skipped.
    expect(await aiRun({ ids: [], labelIds: [] })).toEqual({
      scanned: 302,
      applied: 151,
      skippedNoVector: 0,
    });
    expect(await galleryRepository.listLabels()).toMatchObject([{ manualImageCount: 1, aiImageCount: 151 }]);
  });

  it("keeps to the given images and threshold, and counts images without a vector", async () => {
    openLibrary(0.4);
    addImages([{ id: 101, similarity: 1 }]);
    openTestDb({ images: [{ id: 50 }] });

    // Image 101 would match perfectly but was not asked for. Image 50 was, and has no vector, so 2
    // scanned less 1 scored leaves 1 skipped. The similarity of 0.4 passes because the request
    // lowers the threshold to 0.3.
    expect(await aiRun({ ids: [TARGET, 50], threshold: 0.3 })).toEqual({
      scanned: 2,
      applied: 1,
      skippedNoVector: 1,
    });
    expect(galleryRepository.getImageLabels(TARGET)).toMatchObject([{ source: "ai", confidence: 0.4 }]);
  });

  // Each row describes a single label from which no model can be made, and a part of the message
  // that must explain it.
  it.each([
    ["every label is manual", { ai_enabled: 0 }, "所有标签都是「纯手动」"],
    ["nothing was taught", {}, "还没有教过的标签"],
    ["no model reads the sentence", { text_prompt: "a dog" }, "看不懂一句话描述"],
  ])("says why it can do nothing: %s", async (_, label, reason) => {
    openTestDb({ labels: [label] });

    await expect(aiRun({})).rejects.toThrow(reason);
  });

  it("says so when none of the examples has been recognised, or no design at all", async () => {
    openTestDb({ images: [{ id: 1 }], labels: [{ id: 1 }], image_labels: [{ image_id: 1, label_id: 1 }] });
    await expect(aiRun({})).rejects.toThrow("示例图都还没有识别");

    // Now the example has a vector and the label can be learnt, but the image's status is still
    // not "ok". The run gets past the models and fails on its empty list of targets.
    openTestDb({ vec_embeddings: [{ rowid: 1, embedding: vectorAt(1) }] });
    await expect(aiRun({})).rejects.toThrow("图库里还没有识别好的图片");
  });

  it("keeps what is labelled when it is cancelled", async () => {
    openLibrary(1);
    addImages(Array.from({ length: 300 }, (_, index) => ({ id: 200 + index, similarity: 1 })));

    // The first progress call, made while learning, has done at 0 and is let pass. The next one
    // follows the first written batch.
    const run = runTask(new LabelTask({}), { onProgress: ({ done }, cancel) => done > 0 && cancel() });

    await expect(run).rejects.toThrow(TaskCancelledError);
    // A batch holds 64 images. One of them is example 1, which carries the label by hand, so 63
    // new links were written before the cancellation took effect.
    expect(await galleryRepository.listLabels()).toMatchObject([{ aiImageCount: 63 }]);
  });

  it("blames no label when it is cancelled while it learns", async () => {
    openTestDb({ labels: [{ text_prompt: "a dog" }] });

    // This label yields no model, so the run would otherwise end with the message about its
    // sentence. The check for cancellation has to come before the check for missing models.
    await expect(runTask(new LabelTask({}), { onProgress: (_, cancel) => cancel() })).rejects.toThrow(
      TaskCancelledError,
    );
  });

  it("gives the second-best label its turn in the next run", async () => {
    // At 0.6 label 2 is too far behind 0.72 to be picked along with label 1. Once label 1 is on
    // the image it no longer competes, and label 2 comes first.
    openLibrary(0.72, 0.6);

    await aiRun({ ids: [TARGET] });
    expect(linksOfTarget()).toEqual(["1 ai"]);

    await aiRun({ ids: [TARGET] });
    expect(linksOfTarget()).toEqual(["1 ai", "2 ai"]);
  });

  it("keeps a label off the image it was taken from, and off its like, until all is cleared", async () => {
    openLibrary(0.8);
    await aiRun({});
    galleryRepository.removeImagesLabels([TARGET], [1], true);
    addImages([{ id: 101, similarity: 0.99 }]);
    // TARGET is barred by its own rejection, and image 101 because it is so similar to the
    // rejected TARGET.
    expect(await aiRun({})).toMatchObject({ applied: 0 });

    // The only AI link was already taken off by hand. The count covers links, not the rejection
    // that is cleared as well, and without that rejection the next run labels both images.
    expect(await aiClear()).toBe(0);
    expect(await aiRun({})).toMatchObject({ applied: 2 });

    expect(await aiClear()).toBe(2);
    expect(rowsOf(dbService, "image_labels")).toMatchObject([{ image_id: 1, source: "manual" }]);
  });
});

describe("aiClear", () => {
  /** The links lie on both sides of the end of a page of rows, and far beyond it. */
  function openLabelledLibrary() {
    const db = openTestDb({
      image_labels: [
        { image_id: 1, label_id: 1, source: "manual" },
        ...[2000, 2001, 50_000].map((id) => ({ image_id: id, label_id: 1, source: "ai" })),
      ],
      label_negative_examples: [{ image_id: 2, label_id: 1 }],
    });
    // New rows would get neighbouring rowids. Taking the image ids instead leaves wide gaps, which
    // clearing must cross without stopping early.
    db.connection.exec("UPDATE image_labels SET rowid = image_id");
    return db;
  }

  it("removes every AI link and every rejection, and keeps the manual links", async () => {
    const db = openLabelledLibrary();

    expect(await aiClear()).toBe(3);
    expect(rowsOf(db, "image_labels")).toMatchObject([{ image_id: 1 }]);
    expect(rowsOf(db, "label_negative_examples")).toEqual([]);
  });

  it("keeps the user's rejections when it breaks off", async () => {
    const db = openLabelledLibrary();
    // The failure strikes the link with the highest rowid. Rejections may go only after the links
    // have gone, or a clear that failed halfway would lose them.
    failWrites("DELETE ON image_labels WHEN old.image_id = 50000");

    await expect(aiClear()).rejects.toThrow("disk is full");
    expect(rowsOf(db, "label_negative_examples")).toHaveLength(1);
  });
});

describe("while a run is under way", () => {
  /** The user acts at the worst moment: the labels have been picked, and are about to be written. */
  function beforeFirstWrite(act: () => unknown): void {
    const insert = labelsRepository.insertAiLabels.bind(labelsRepository);
    const spy = vi.spyOn(labelsRepository, "insertAiLabels").mockImplementationOnce((links) => {
      act();
      return insert(links);
    });
    // The repository is one shared object, so the spy must go even when the test fails.
    onTestFinished(() => spy.mockRestore());
  }

  // The last column lists the links that TARGET should have afterwards. Both labels score 0.9 and
  // are picked together, so each act upsets a link that is about to be inserted.
  it.each<[string, () => unknown, string[]]>([
    ["sets the label by hand", () => galleryRepository.setImagesLabels([TARGET], [2]), ["1 ai", "2 manual"]],
    [
      "rejects it",
      () => openTestDb({ label_negative_examples: [{ image_id: TARGET, label_id: 2 }] }),
      ["1 ai"],
    ],
    ["deletes it", () => dbService.connection.exec("DELETE FROM labels WHERE id = 2"), ["1 ai"]],
    ["deletes the image", () => dbService.connection.exec(`DELETE FROM images WHERE id = ${TARGET}`), []],
  ])("the user %s: the run goes on and counts what it wrote", async (_, act, links) => {
    openLibrary(0.9, 0.9);
    beforeFirstWrite(act);

    const { applied } = await aiRun({ ids: [TARGET] });

    expect(linksOfTarget()).toEqual(links);
    // Only inserted links count: two were picked, but one is written in the first three cases and
    // none once the image is gone.
    expect(applied).toBe(links.filter((link) => link.endsWith("ai")).length);
  });

  it("a label that is set on an image further on no longer competes there", async () => {
    openLibrary(0.9, 0.6);
    // These fill ids 3 to 92, so TARGET is the 93rd image and falls into the second batch of 64,
    // whose labels are picked after the first write.
    addImages(Array.from({ length: 90 }, (_, index) => ({ id: 3 + index, similarity: 1 })));
    beforeFirstWrite(() => galleryRepository.setImagesLabels([TARGET], [1]));

    await aiRun({});

    // Had the picks for TARGET been made before the first write, label 1 at 0.9 would have kept
    // label 2 at 0.6 out.
    expect(linksOfTarget()).toEqual(["1 manual", "2 ai"]);
  });
});
