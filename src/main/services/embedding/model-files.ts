/** Where the files of the local tiers lie, and which of them are there. */
import { statSync } from "node:fs";
import { join } from "node:path";
import { modelFolder } from "@main/services/model-download";
import { EMBEDDING_MODELS, type EmbeddingModelFileSpec, type EmbeddingModelSpec } from "@shared/constants";
import type { AppSettings, EmbeddingModelStatus } from "@shared/types";
import { shell } from "@shell/index";
import { selectedTierId, usesLocalProvider } from "./selection";

export type AssetKind = "vision" | "text" | "vocab" | "merges";

export interface TokenizerFiles {
  vocabPath: string;
  mergesPath: string;
}

export function modelsDir(): string {
  return modelFolder("models");
}

/**
 * Looks at the disk on each call, so files that were added or deleted since the last one are taken
 * into account. The flags say that a file exists, not that it loads.
 */
export function listTiers(settings: AppSettings): EmbeddingModelStatus[] {
  return EMBEDDING_MODELS.map((tier) => {
    // The user's own path counts for the selected tier alone; otherwise one custom file would make
    // all tiers look ready. `active` also needs the local provider, so under a cloud provider no
    // tier is active.
    const isSelected = tier.id === selectedTierId(settings);
    return {
      id: tier.id,
      label: tier.label,
      description: tier.description,
      dim: tier.dim,
      inputSize: tier.inputSize,
      textLanguages: [...tier.textLanguages],
      visionReady: findVisionFile(tier, isSelected ? settings.embeddingModelPath : "") !== null,
      textReady: findDownloaded(tier.text) !== null,
      tokenizerReady: findTokenizerFiles(tier) !== null,
      builtinVision: findShipped(tier) !== null,
      active: isSelected && usesLocalProvider(settings),
      platformCompatible: shell.info.platform === "darwin" || shell.info.platform === "win32",
    };
  });
}

/** The user's own file comes first, then a download, then the copy that ships with the application. */
export function findVisionFile(tier: EmbeddingModelSpec, customPath = ""): string | null {
  // An empty path needs no check of its own: `statSync` throws on it, `ifFile` answers null and
  // the search goes on.
  return ifFile(customPath) ?? findDownloaded(tier.vision) ?? findShipped(tier);
}

/** An installer may be made without it. */
function findShipped({ builtinVision, vision }: EmbeddingModelSpec): string | null {
  return builtinVision ? ifFile(join(shell.info.resourcesDir, "models", vision.file)) : null;
}

/**
 * Half a pair counts as nothing, so a caller that gets a result has both paths.
 */
export function findTokenizerFiles({ tokenizer }: EmbeddingModelSpec): TokenizerFiles | null {
  const vocabPath = findDownloaded(tokenizer.vocab);
  const mergesPath = findDownloaded(tokenizer.merges);
  return vocabPath && mergesPath ? { vocabPath, mergesPath } : null;
}

export function findDownloaded({ file }: EmbeddingModelFileSpec): string | null {
  return ifFile(join(modelsDir(), file));
}

/**
 * Null for a folder too, and for whatever `statSync` fails on. A custom path of "/" is therefore
 * passed over in favour of the next place.
 */
function ifFile(path: string): string | null {
  try {
    return statSync(path).isFile() ? path : null;
  } catch {
    return null;
  }
}
