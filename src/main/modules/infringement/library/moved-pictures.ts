// Entries hold absolute paths, and the seller may move the risk library's folder, also to another machine.

import { join } from "node:path";
import { pathExists } from "@main/lib/files";
import { hashService } from "@main/services/hash";
import type { InfringementSummary, Page, RiskEntry } from "@shared/types";
import * as riskStore from "../risk-store";
import { riskLibraryRoot } from "./risk-images";

/** Where an entry's picture lies now: at its stored path, or under the present folder. Null when nowhere. */
export async function locatePicture({
  imagePath,
  sha256,
}: Pick<RiskEntry, "imagePath" | "sha256">): Promise<string | null> {
  if (!imagePath || (await pathExists(imagePath))) return imagePath;
  const root = riskLibraryRoot();
  if (!root) return null;

  // Nothing says where the former folder's part of the path ends, nor which system wrote it.
  const segments = imagePath.split(/[\\/]/).filter((segment) => segment !== "" && segment !== "..");
  for (let start = 0; start < segments.length; start++) {
    const path = join(root, ...segments.slice(start));
    if ((await pathExists(path)) && (await holdsContent(path, sha256))) return path;
  }
  return null;
}

export async function withLocatedPictures({ items, ...page }: Page<RiskEntry>): Promise<Page<RiskEntry>> {
  const locate = async (entry: RiskEntry) => ({
    ...entry,
    imagePath: (await locatePicture(entry)) ?? entry.imagePath,
  });
  return { ...page, items: await Promise.all(items.map(locate)) };
}

/** Findings and signals name the picture of their entry by its stored path. */
export async function withLocatedEvidence(
  summary: InfringementSummary | null,
): Promise<InfringementSummary | null> {
  if (!summary) return null;
  const located = new Map<string, string | null>();
  for (const { entryId, entryImage } of summary.items.flatMap(({ findings, signals }) => [
    ...findings,
    ...signals,
  ])) {
    if (!entryImage || located.has(entryImage)) continue;
    const sha256 = entryId ? (riskStore.getById(entryId)?.sha256 ?? null) : null;
    located.set(entryImage, await locatePicture({ imagePath: entryImage, sha256 }));
  }
  const relocate = <Evidence extends { entryImage?: string | null }>(evidence: Evidence) => {
    const entryImage = located.get(evidence.entryImage ?? "");
    return entryImage ? { ...evidence, entryImage } : evidence;
  };
  const items = summary.items.map((item) => ({
    ...item,
    findings: item.findings.map(relocate),
    signals: item.signals.map(relocate),
  }));
  return { ...summary, items };
}

/** Another picture may have the same name, unless that ends in the digest, as the names of our own copies do. */
async function holdsContent(path: string, sha256: string | null): Promise<boolean> {
  if (!sha256 || path.includes(`_${sha256.slice(0, 8)}.`)) return true;
  return (await hashService.sha256(path).catch(() => null)) === sha256;
}
