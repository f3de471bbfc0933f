/** Tiny stand-ins for the CLIP files, under the catalogue's names. */
import { mkdir, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { embeddingService } from "@main/services/embedding";
import { buildByteEncoder, CLIP_EOT, CLIP_SOT } from "@main/services/embedding/local/tokenizer";
import { getEmbeddingModelSpec } from "@shared/constants";
import { shell } from "@shell/index";
import { afterTest } from "./cleanup";
import { imageTower, textTower } from "./onnx";

export interface TinyModelOptions {
  /** The tier; the default one when absent. */
  modelId?: string;
  /** Adds the text tower and its tokenizer. Its vectors have nothing to do with what pictures show. */
  text?: boolean;
  /** Another image tower than `imageTower()`. */
  vision?: Buffer;
}

/** For `startApp({ userData })`: the application finds the model when it starts. */
export async function installTinyModel(userDataDir: string, options: TinyModelOptions = {}): Promise<void> {
  const { modelId, text = false, vision = imageTower() } = options;
  const tier = getEmbeddingModelSpec(modelId);
  const folder = join(userDataDir, "models");
  await mkdir(folder, { recursive: true });
  await writeFile(join(folder, tier.vision.file), vision);
  if (!text) return;

  await writeFile(join(folder, tier.text.file), textTower());
  await writeFile(join(folder, tier.tokenizer.vocab.file), JSON.stringify(byteVocabulary()));
  await writeFile(join(folder, tier.tokenizer.merges.file), "#version: 0.2\n");
}

/** For unit tests, after `openTestDb`: `embeddingService` works until the test has ended. */
export async function useTinyModel(options: TinyModelOptions = {}): Promise<void> {
  await installTinyModel(shell.info.userDataDir, options);
  afterTest(async () => {
    // A mere release would leave the next test a capability that still says "available".
    await rm(embeddingService.modelsDir(), { recursive: true, force: true });
    await embeddingService.reload();
  });
  const { available, reason } = await embeddingService.selectModel(getEmbeddingModelSpec(options.modelId).id);
  if (!available) throw new Error(reason);
}

/** For unit tests: a stand-in may be downloaded in place of this file of a catalogue until the test has ended. */
export function waiveDigest(spec: { sha256: string }): void {
  const { sha256 } = spec;
  spec.sha256 = "";
  afterTest(() => Object.assign(spec, { sha256 }));
}

/** The start of CLIP's real vocabulary, with the real ids: every byte, then every byte at the end of a word. */
export function byteVocabulary(): Record<string, number> {
  const characters = [...buildByteEncoder()].sort();
  const tokens = [...characters, ...characters.map((character) => `${character}</w>`)];
  return {
    ...Object.fromEntries(tokens.map((token, id) => [token, id])),
    "<|startoftext|>": CLIP_SOT,
    "<|endoftext|>": CLIP_EOT,
  };
}
