// Entries that the seller enters by hand.

import { parse } from "node:path";
import { pathExists } from "@main/lib/files";
import { hashService } from "@main/services/hash";
import { logWarn } from "@main/services/logger";
import { AppError, errorMessage } from "@shared/errors";
import type { RiskEntry, RiskManualCreate, RiskTextCreate } from "@shared/types";
import * as riskStore from "../risk-store";
import { embedEntry, phashHexOf, requireRiskLibraryRoot, stageRiskImage } from "./risk-images";
import { cleanKeywords, isRiskCategory } from "./rules";

/**
 * Spread into the entry and, for images, into its first snapshot, so that both tell the same
 * judgement.
 */
const MANUAL_VIOLATION = { source: "manual", verdict: "violation" } as const;

export async function createImageEntry(request: RiskManualCreate): Promise<RiskEntry> {
  const { imagePath: srcPath, category, platform } = request;
  const { description = null, externalRef = null, productId = null } = request;
  // The category names a folder.
  if (!isRiskCategory(category)) throw new AppError("E_PARAM", "请选择风险类别");
  if (!(await pathExists(srcPath))) throw new AppError("E_FS_NOT_FOUND", "图片文件不存在，请重新选择");
  const sha256 = await hashService.sha256(srcPath);
  // Asked before the copy, so that a picture already known leaves no second file behind.
  refuseKnownImage(sha256);

  const root = requireRiskLibraryRoot();
  const imagePath = await stageRiskImage({ root, source: "manual", category, srcPath, sha256 });
  // Computed from the library's own file. The handler only logs, as an entry may do without this
  // hash.
  const phash = await phashHexOf(imagePath, (error) =>
    logWarn("MAIN", `[risk:create] pHash 计算失败：${errorMessage(error)}`),
  );

  // Another request may have entered it during the copy.
  refuseKnownImage(sha256);
  const title = request.title.trim();
  const judgement = { ...MANUAL_VIOLATION, description, externalRef, productId };
  // Nothing is awaited between the second refusal and this insert, so no other request can enter
  // the same picture in between. An await added here would open that gap.
  const id = riskStore.insert({
    ...judgement,
    category,
    title: title || parse(srcPath).name,
    platform,
    imagePath,
    sha256,
    phash,
    keywords: cleanKeywords(request.keywords ?? []),
    snapshots: [{ ...judgement, score: null, title: title || null, at: new Date().toISOString(), raw: null }],
  });
  // Needs the new id, so it comes after the insert; the entry is stored by then.
  await embedEntry(id, imagePath, "[risk:create] 向量未入库");
  return readBack(id);
}

/**
 * Runs without an await, so the look-up of the title and the insert can't be interrupted by
 * another request. Keywords are counted after cleaning: [" "] counts as none.
 */
export function createTextEntry(request: RiskTextCreate): RiskEntry {
  const { category, description, platform, externalRef } = request;
  const keywords = cleanKeywords(request.keywords);
  const title = request.title.trim();
  if (keywords.length === 0) throw new AppError("E_PARAM", "文字红线至少需要 1 个关键词");
  if (!title) throw new AppError("E_PARAM", "请填写标题");
  // Compares the trimmed title, so " 耐克 " collides with "耐克". Image entries of that title don't
  // count.
  if (riskStore.getBySourceTitle("manual", title))
    throw new AppError("E_DUPLICATE_CODE", "已存在同名文字红线条目");

  const fields = { category, title, description, platform, externalRef, keywords };
  return readBack(riskStore.insert({ ...MANUAL_VIOLATION, kind: "text", ...fields }));
}

/**
 * An entry that is switched off still blocks a new one. Its message names the entry, because the
 * seller would otherwise not learn why a known picture isn't being matched.
 */
function refuseKnownImage(sha256: string): void {
  const known = riskStore.getBySha256(sha256);
  if (!known) return;
  throw new AppError(
    "E_DUPLICATE_CODE",
    known.enabled
      ? "风险库已有这张图片，无需重复录入"
      : `风险库已有这张图片，但它的条目「${known.title}」已停用，不参与比对。请在风险库里重新启用它`,
  );
}

/**
 * Returns the stored row instead of the request, so the answer carries the id, the creation date
 * and the derived fields.
 */
function readBack(id: number): RiskEntry {
  const entry = riskStore.getById(id);
  if (!entry) throw new AppError("E_DB_NOT_FOUND", "条目入库失败");
  return entry;
}
