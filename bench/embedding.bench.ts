// The real weights are not at hand, so this measures everything around the inference. The slow tower
// stands in for a real one's running time, to show that the main thread does not wait for it.
import { randomBytes } from "node:crypto";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { openTestDb } from "@kit/db";
import { cloudAnswers } from "@kit/embedding-cloud";
import { makeImages } from "@kit/images";
import { byteVocabulary, useTinyModel } from "@kit/models";
import { ints, model, node, value } from "@kit/onnx";
import { installTestShell } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { vectorAt } from "@kit/vectors";
import { embeddingService } from "@main/services/embedding";
import { CloudApiProvider } from "@main/services/embedding/cloud/cloud-provider";
import { ClipBpeTokenizer } from "@main/services/embedding/local/tokenizer";
import { heading, reportLongRun } from "./tools";

installTestShell();
openTestDb();
const folder = tempDir();
const pictures = await makeImages(folder, 8, { width: 2000, alpha: true });

heading("Local model");
await reportLongRun("load", () => useTinyModel());
await reportLongRun("8 pictures of 2000 px, tiny tower", () => embeddingService.embedFiles(pictures));
// Takes the place of the tiny tower while the pictures stay the same, so the two runs can be
// compared.
await useTinyModel({ vision: slowTower() });
await reportLongRun("8 pictures of 2000 px, slow tower", () => embeddingService.embedFiles(pictures));
/**
 * Written beforehand, so the time below covers loading alone.
 */
const tokenizerFiles = await writeTokenizer(49_000);
await reportLongRun("load a tokenizer of 49,000 tokens", () => ClipBpeTokenizer.load(...tokenizerFiles));

heading("Cloud provider");
const image = randomBytes(50 * 2 ** 20);
// Answers without the network, which leaves mainly the encoding and signing to be timed. It
// replaces `fetch` for the whole process and stays in place, so anything that needs the real one
// must come before.
globalThis.fetch = async () => cloudAnswers.tencent([...vectorAt(1)]);
const tencent = new CloudApiProvider({ provider: "tencent", apiKey: "id", apiSecret: "secret" });
await reportLongRun("encode and sign an image of 50 MB", () => tencent.embedImage(image));

/**
 * A kernel of 217 over 224 pixels fits in 224 - 217 + 1 = 8 places per side, hence the 8 × 8
 * output. Each output value reads 217 × 217 = 47,089 inputs, which makes the model slow without
 * any weights.
 */
function slowTower(): Buffer {
  return model({
    inputs: [value("pixels", ["batch", 3, 224, 224])],
    outputs: [value("blurred", ["batch", 3, 8, 8])],
    nodes: [node("LpPool", ["pixels"], ["blurred"], ints("kernel_shape", [217, 217]))],
  });
}

async function writeTokenizer(size: number): Promise<[string, string]> {
  // Four random bytes give eight hex digits. A word such as `1a2b3c4d` is entered whole with an
  // end mark, and becomes the merge `1a2b 3c4d`.
  const words = Array.from({ length: size }, () => randomBytes(4).toString("hex"));
  // The byte tokens are spread last, so they win if a key is in both.
  const vocabulary = {
    ...Object.fromEntries(words.map((word, id) => [`${word}</w>`, id])),
    ...byteVocabulary(),
  };
  const [vocabPath, mergesPath] = [join(folder, "vocab.json"), join(folder, "merges.txt")];
  await writeFile(vocabPath, JSON.stringify(vocabulary));
  await writeFile(mergesPath, words.map((word) => `${word.slice(0, 4)} ${word.slice(4)}`).join("\n"));
  return [vocabPath, mergesPath];
}
