// A design that the cloud flagged and the seller confirmed joins the risk library, where finding it is free.

import { parse } from "node:path";
import { pathExists } from "@main/lib/files";
import { hashService } from "@main/services/hash";
import { logWarn } from "@main/services/logger";
import { errorMessage } from "@shared/errors";
import type { InfringementFinding, InfringementResultItem } from "@shared/types";
import type { InsertRiskEntry } from "../library/entry-write-repo";
import { phashHexOf, riskLibraryRoot, stageRiskImage } from "../library/risk-images";
import * as riskStore from "../risk-store";

export interface Deposit {
  /** Null when the library holds the design already. */
  entry: (InsertRiskEntry & { imagePath: string }) | null;
  /** A further cloud finding counts as the new entry's first confirmation. */
  isConfirmed: boolean;
}

/** The file work, ahead of the verdict's transaction. Null when there is nothing to add; it never fails a verdict. */
export async function prepareDeposit(checked: InfringementResultItem): Promise<Deposit | null> {
  const root = riskLibraryRoot();
  const cloudFindings = checked.findings.filter(({ entryId }) => entryId == null);
  if (cloudFindings.length === 0 || !root || !(await pathExists(checked.path))) return null;
  if (riskStore.existsSha256(checked.sha256)) return { entry: null, isConfirmed: true };

  for (const [index, finding] of cloudFindings.entries()) {
    try {
      return { entry: await entryFor(checked, finding, root), isConfirmed: index < cloudFindings.length - 1 };
    } catch (error) {
      logWarn("MAIN", `[review] 沉淀风险条目失败：${errorMessage(error)}`);
    }
  }
  return null;
}

async function entryFor(
  { path, sha256 }: InfringementResultItem,
  finding: InfringementFinding,
  root: string,
) {
  // The seller may have saved a mended design under the same name, and that one must not be condemned.
  if ((await hashService.sha256(path)) !== sha256) throw new Error(`图片在检测之后已被修改：${path}`);

  const { category, label } = finding;
  const imagePath = await stageRiskImage({ root, source: "manual", category, srcPath: path, sha256 });
  const judgement = {
    source: "manual",
    verdict: "violation",
    title: parse(path).name,
    description: finding.description ?? label,
    score: null,
    externalRef: null,
    productId: null,
  } as const;
  const snapshot = { ...judgement, at: new Date().toISOString(), raw: { fromReview: sha256, label } };
  return {
    ...judgement,
    category,
    imagePath,
    sha256,
    phash: await phashHexOf(imagePath),
    snapshots: [snapshot],
  };
}
