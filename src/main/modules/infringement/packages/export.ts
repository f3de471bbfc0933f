import { mkdir, writeFile } from "node:fs/promises";
import { extname, join } from "node:path";
import { copyAsWritable, writeFileAtomically } from "@main/lib/files";
import { fileTimeStamp } from "@main/lib/local-time";
import { collectInSlices, TimeSlice } from "@main/lib/time-slice";
import { fsGuardService } from "@main/services/fs-guard";
import { dedupeFilename, FilenameSet } from "@main/services/staging";
import { sanitizeFilename } from "@shared/filename";
import type { RiskEntry, RiskPackageExportResult, RiskPackageManifest } from "@shared/types";
import { locatePicture } from "../library/moved-pictures";
import * as riskStore from "../risk-store";
import { emptyManifest } from "./manifest";
import { MANIFEST_FILE } from "./paths";

const RECORD_FILE = "records.jsonl";
const MAX_STEM_LENGTH = 100;

/** Writes the whole risk library as a package that this or another machine can import. */
export async function exportRiskPackage(parentDir: string): Promise<RiskPackageExportResult> {
  await fsGuardService.ensureOutputWritable(parentDir);
  const outputDir = join(parentDir, `风险数据包_${fileTimeStamp(new Date())}`);
  const imageDir = join(outputDir, emptyManifest.imageRoot);
  await mkdir(imageDir, { recursive: true });

  const entries = (await collectInSlices(riskStore.readEntries())).reverse();
  const usedNames = new FilenameSet();
  const lines: string[] = [];
  const counts = { records: 0, images: 0 };
  const omitted: string[] = [];
  const slice = new TimeSlice();
  for (const [entry, reference] of assignReferences(entries)) {
    const image = await copyImage(entry, reference, imageDir, usedNames);
    await slice.yieldIfSpent();
    // An import refuses the whole package for one image record without its picture.
    if (!image && recordKindOf(entry) === "image") {
      omitted.push(entry.title);
      continue;
    }
    counts.records++;
    if (image) counts.images++;
    lines.push(recordLine(entry, reference, image));
  }

  await writeFile(join(outputDir, RECORD_FILE), lines.join(""));
  // Last, so that an export that broke off is no package at all.
  await writeFileAtomically(join(outputDir, MANIFEST_FILE), JSON.stringify(manifestWith(counts), null, 2));
  return { outputDir, ...counts, omitted };
}

/** In the library two sources may use the same reference, but in a package each must be unique. */
function assignReferences(entries: RiskEntry[]): Map<RiskEntry, string> {
  const unclaimed = new Set(entries.map(({ externalRef }) => externalRef?.trim()));
  const taken = new Set(unclaimed);
  const references = new Map<RiskEntry, string>();
  for (const entry of entries) {
    const own = entry.externalRef?.trim();
    references.set(entry, own && unclaimed.delete(own) ? own : generateReference(entry, taken));
  }
  return references;
}

/** An entry that came from another machine's export may hold the very reference that this one would get. */
function generateReference({ id, sha256 }: RiskEntry, taken: Set<string | undefined>): string {
  const plain = `gravomi-${id}-${(sha256 ?? String(id)).slice(0, 12)}`;
  let reference = plain;
  for (let number = 2; taken.has(reference); number++) reference = `${plain}-${number}`;
  return reference;
}

async function copyImage(
  entry: RiskEntry,
  reference: string,
  imageDir: string,
  usedNames: FilenameSet,
): Promise<string | null> {
  const imagePath = await locatePicture(entry);
  if (!imagePath) return null;
  // An import takes a name that begins with two dots for a way out of the folder.
  const stem = reference.replace(/^\.+|[^\w.-]+/g, "_").slice(0, MAX_STEM_LENGTH);
  const name = dedupeFilename(sanitizeFilename(`${stem}${extname(imagePath) || ".jpg"}`), usedNames);
  usedNames.add(name);
  await copyAsWritable(imagePath, join(imageDir, name));
  return name;
}

/** Of an image that a higher authority has cleared, a package can tell only with a negative sample. */
function recordKindOf({ kind, verdict }: RiskEntry): RiskEntry["kind"] {
  return kind === "image" && verdict === "normal" ? "negative" : kind;
}

function recordLine(entry: RiskEntry, reference: string, image: string | null): string {
  const { id, verdict, category, title, description, keywords, score, source, createdAt, mergedRecords } =
    entry;
  const record = {
    kind: recordKindOf(entry),
    verdict,
    category,
    title,
    description,
    keywords,
    score,
    source,
    external_ref: reference,
    product_id: entry.productId,
    platform: entry.platform,
    negative_of: entry.negativeOf,
    image,
    // The format has no field for the seller's two switches, so they travel here.
    raw: { gravomiId: id, createdAt, mergedRecords, enabled: entry.enabled, demoted: entry.demoted },
  };
  const present = Object.entries(record).filter(([, value]) => value !== null);
  return `${JSON.stringify(Object.fromEntries(present))}\n`;
}

function manifestWith(counts: RiskPackageManifest["counts"]): RiskPackageManifest {
  return {
    ...emptyManifest,
    generatedAt: new Date().toISOString(),
    generatedBy: { name: "Gravomi" },
    recordFile: RECORD_FILE,
    counts,
    notes: "由 Gravomi 导出，可再次导入",
  };
}
