/*
 * Checks which labels come out of the loading as models, in which mode, and how often a
 * description is sent to be encoded. Each test fills a database of its own, then sets up a tiny
 * local model, a mock cloud or neither, and loads. The embedding service is shared by the tests,
 * so its model or cloud has to be ready before the first load.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { openTestDb } from "@kit/db";
import { cloudAnswers, startEmbeddingCloud } from "@kit/embedding-cloud";
import { loggedMessages } from "@kit/log";
import { useTinyModel } from "@kit/models";
import { vectorAt } from "@kit/vectors";
import { embeddingService } from "@main/services/embedding";
import { settingsService } from "@main/services/settings";
import { expect, it, onTestFinished, vi } from "vitest";
import { currentLabelModels, loadLabelModels } from "./models";
import { TEXT_FLOOR } from "./rules";

/**
 * Image 1 alone has a vector. Label 2 is therefore left without a usable example and falls back on
 * its sentence, though image 1 still counts against it.
 */
function openTaughtLabels() {
  openTestDb({
    labels: [
      { id: 1, name: "1 with an example", text_prompt: "a dog" },
      { id: 2, name: "2 whose example has no vector", text_prompt: "a cat" },
      { id: 3, name: "3 with an AI link only" },
      { id: 4, name: "4 switched off", ai_enabled: 0 },
    ],
    image_labels: [
      { image_id: 1, label_id: 1 },
      { image_id: 2, label_id: 2 },
      { image_id: 1, label_id: 3, source: "ai" },
      { image_id: 1, label_id: 4 },
    ],
    label_negative_examples: [{ image_id: 1, label_id: 2 }],
    vec_embeddings: [{ rowid: 1, embedding: vectorAt(1) }],
  });
}

function useCloud(apiEndpoint: string, modelName = "") {
  const aliyun = { apiKey: "sk-1", apiSecret: "", apiEndpoint, modelName };
  settingsService.update({ embeddingProvider: "aliyun", embeddingCloudConfigs: { aliyun } });
  return embeddingService.reload();
}

it("prefers examples to a description, and leaves out labels that have neither", async () => {
  openTaughtLabels();
  await useTinyModel({ text: true });
  const textVec = await embeddingService.embedText("a cat");

  // A single example has no pairs to measure, so the floor of label 1 is the threshold itself. The
  // floor of label 2 is fixed, whatever the threshold.
  expect(await loadLabelModels()).toMatchObject([
    { label: { id: 1 }, mode: "exemplar", pos: [vectorAt(1)], neg: [], floor: 0.5 },
    { label: { id: 2 }, mode: "text", pos: [textVec], neg: [vectorAt(1)], floor: TEXT_FLOOR },
  ]);
});

it("passes over descriptions in silence while there is no text model", async () => {
  openTaughtLabels();

  // Label 2 yields no description here and is given up before any encoding is tried, which is why
  // no warning is logged.
  expect(await loadLabelModels()).toMatchObject([{ label: { id: 1 } }]);
  expect(loggedMessages("WARN")).toEqual([]);
});

it("takes the wanted labels if they are AI-enabled, and a threshold of zero as it is", async () => {
  openTaughtLabels();
  await useTinyModel({ text: true });

  expect(await loadLabelModels([2, 4], 0)).toMatchObject([{ label: { id: 2 } }]);
});

it("goes on without a label whose description cannot be encoded, and asks again for it", async () => {
  openTestDb({
    labels: [
      { name: "狗", text_prompt: "a dog" },
      { name: "猫", text_prompt: "a cat" },
    ],
  });
  await useTinyModel({ text: true });
  // Labels are read in order of name, so 狗 meets the one rejection; later calls reach the real
  // method.
  const embedText = vi.spyOn(embeddingService, "embedText").mockRejectedValueOnce(new Error("请求超时"));
  onTestFinished(() => embedText.mockRestore());

  expect(await currentLabelModels()).toMatchObject([{ label: { name: "猫" } }]);
  expect(loggedMessages("WARN")).toEqual(["[ai-label] 标签「狗」描述词编码失败，跳过零样本：请求超时"]);
  // Nothing in the basis has changed since the first call. Only because the failed encoding
  // discarded the shared load does this one start afresh and find both.
  expect(await currentLabelModels()).toHaveLength(2);
});

it("pays a cloud once for a description, however many designs are opened, also after a restart", async () => {
  openTestDb({ labels: [{ name: "狗" }, { name: "猫", text_prompt: "戴帽子的猫" }] });
  const cloud = await startEmbeddingCloud(() => cloudAnswers.aliyun(Array(512).fill(1)));
  await useCloud(cloud.endpoint);

  // These loads bypass the sharing in `currentLabelModels`. Three loads of two descriptions would
  // make 6 requests if each encoded for itself; 2 are allowed.
  await Promise.all([loadLabelModels(), loadLabelModels()]);
  await embeddingService.reload();
  expect(await loadLabelModels()).toMatchObject([{ mode: "text" }, { mode: "text" }]);
  expect(cloud.requests).toHaveLength(2);

  // Text vectors are kept by model as well as by description, so both are asked for again: 2 + 2 =
  // 4.
  await useCloud(cloud.endpoint, "another model");
  await loadLabelModels();
  expect(cloud.requests).toHaveLength(4);
});

it("learns all of 150 descriptions from a cloud that answers three requests at a time", async () => {
  openTestDb({
    labels: Array.from({ length: 150 }, (_, index) => ({ text_prompt: `a dog in coat ${index}` })),
  });
  // A fourth request at the same time is refused, and its label would drop out of the result. The
  // full 150 thus prove that no more than three ever overlapped.
  let underWay = 0;
  const cloud = await startEmbeddingCloud(async () => {
    // Another status than 429, after which the program would wait and ask again.
    if (underWay === 3) return new Response("busy", { status: 403 });
    underWay++;
    await sleep(5);
    underWay--;
    return cloudAnswers.aliyun(Array(512).fill(1));
  });
  await useCloud(cloud.endpoint);

  expect(await loadLabelModels()).toHaveLength(150);
});
