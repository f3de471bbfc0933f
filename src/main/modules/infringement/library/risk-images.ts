// The pictures of the risk library lie in a folder of their own, by source and category.

import { isAbsolute, parse, relative, resolve } from "node:path";
import { copyAsWritable, createFileAtomically, pathExists } from "@main/lib/files";
import { embeddingService, type VectorSpace } from "@main/services/embedding";
import { computePHash, phashToHex } from "@main/services/hash";
import { logWarn } from "@main/services/logger";
import { settingsService } from "@main/services/settings";
import { AppError, errorMessage } from "@shared/errors";
import { replaceForbiddenCharacters } from "@shared/filename";
import type { RiskCategory, RiskSource } from "@shared/types";
import { shell } from "@shell/index";
import * as riskStore from "../risk-store";

interface StageRequest {
  root: string;
  source: RiskSource;
  category: RiskCategory;
  srcPath: string;
  sha256: string;
}

const MAX_STEM_LENGTH = 80;

/** "" while none is chosen. */
export function riskLibraryRoot(): string {
  return settingsService.getAll().riskLibraryRoot.trim();
}

export function requireRiskLibraryRoot(): string {
  const root = riskLibraryRoot();
  if (root) return root;
  throw new AppError("E_NO_TARGET", "尚未设置「风险图库文件夹」，请先到 设置 → 智能功能 → 侵权自检 中选择");
}

/** Answers the picture's path inside `root`. The same content under the same name is copied only once. */
export async function stageRiskImage({
  root,
  source,
  category,
  srcPath,
  sha256,
}: StageRequest): Promise<string> {
  // On Windows the temporary folder lies inside the user's own, which may be the chosen root.
  if (isStrictlyInside(root, srcPath) && !isStrictlyInside(shell.info.tempDir, srcPath)) return srcPath;

  const { name, ext } = parse(srcPath);
  const stem = (replaceForbiddenCharacters(name).trim() || "risk_image").slice(0, MAX_STEM_LENGTH);
  const target = resolve(
    root,
    source,
    category,
    `${stem}_${sha256.slice(0, 8)}${ext.toLowerCase() || ".img"}`,
  );
  if (await pathExists(target)) return target;

  try {
    await createFileAtomically(target, (tempPath) => copyAsWritable(srcPath, tempPath));
  } catch (error) {
    // Windows refuses the rename when another worker has placed the same picture meanwhile and is reading it.
    if (!(await pathExists(target))) throw error;
  }
  return target;
}

/** Judged by the text alone. Unlike for `isPathInside`, the root itself is outside, as is a name like "..a". */
export function isStrictlyInside(root: string, path: string): boolean {
  const rest = root && relative(root, path);
  return rest !== "" && !rest.startsWith("..") && !isAbsolute(rest);
}

/** Null for a file that cannot be decoded. */
export function phashHexOf(path: string, onFailure?: (error: unknown) => void): Promise<string | null> {
  return computePHash(path).then(phashToHex, (error) => {
    onFailure?.(error);
    return null;
  });
}

/** Answers whether the entry got its vector. Without one it still matches by its two hashes. */
export async function embedEntry(id: number, imagePath: string, warning: string): Promise<boolean> {
  try {
    await giveVector(id, imagePath);
    return true;
  } catch (error) {
    logWarn("MAIN", `${warning}：${errorMessage(error)}`);
    return false;
  }
}

export async function giveVector(id: number, imagePath: string): Promise<void> {
  const { vector, space } = await embedWithSpace(imagePath);
  riskStore.putEmbedding(id, vector, space);
}

/** The user may choose another model at any moment, so a vector comes with the name of its own. */
export async function embedWithSpace(path: string): Promise<{ vector: Float32Array; space: VectorSpace }> {
  const {
    vectors: [vector],
    ...space
  } = await embeddingService.embedFilesWithVersion([path]);
  if (!vector) throw new Error("没能识别这张图片，请重试");
  return { vector, space };
}
