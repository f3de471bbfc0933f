/*
 * Turns each parsed record of a risk package into a new library entry, a merge into an existing
 * one, or no change. importRecord stores the picture first, then lets findCounterpart decide and
 * writes the result in one transaction, and last gives a newly imported picture its vector. One
 * instance serves one package: its id marks the items and snapshots it writes, and the map of
 * names it fills on the way is what linkNegativeSample later reads.
 */
import { randomUUID } from "node:crypto";
import { dbService } from "@main/services/db";
import type { RiskEntry, RiskMergedSnapshot } from "@shared/types";
import { embedEntry, phashHexOf, stageRiskImage } from "../library/risk-images";
import { shouldReplaceVerdict } from "../library/rules";
import * as riskStore from "../risk-store";
import { findCounterpart } from "./identity";
import type { ParsedRiskRecord } from "./record";
import { exportedSwitchesOf, switchesOn } from "./switches";

export type Outcome =
  | { status: "imported" | "negative"; entryId: number; embeddingPending?: boolean }
  | { status: "merged" | "duplicated" }
  | { status: "skipped"; reason: string };

interface StoredImage {
  imagePath: string;
  sha256: string;
  phash: string | null;
}

/** Puts the records of one package into the risk library, and notes what its roll-back has to take back. */
export class ImportBatch {
  readonly id = randomUUID();
  /** How the package's negative samples name their targets. */
  private readonly refToEntry = new Map<string, number>();

  constructor(private readonly root: string) {}

  async importRecord(record: ParsedRiskRecord): Promise<Outcome> {
    const image = await this.storeImage(record);
    // No wait between the look and the write, or two records of one image could both create an entry.
    const outcome = dbService.transaction(() => this.write(record, image));
    // The vector comes after the transaction because embedding has to be awaited. If it fails, the
    // entry stays and is only reported as pending.
    if (outcome.status !== "imported" || !image) return outcome;

    const { entryId } = outcome;
    const isEmbedded = await embedEntry(entryId, image.imagePath, `[risk-package] 条目 ${entryId} 向量待补`);
    return { ...outcome, embeddingPending: !isEmbedded };
  }

  /** For when all records are in, because the target may come later in the package. Answers whether there is one. */
  linkNegativeSample(entryId: number, negativeOf: string): boolean {
    const target = this.findTarget(negativeOf);
    // The package's own name for the target may be a title or part of a digest, so the target's
    // reference or full digest replaces it where there is one.
    if (target) riskStore.setNegativeOf(entryId, target.externalRef || target.sha256 || negativeOf);
    return target !== null;
  }

  private async storeImage(record: ParsedRiskRecord): Promise<StoredImage | null> {
    const { source, category, imagePath: srcPath, imageSha256: sha256 } = record;
    if (!srcPath || !sha256) return null;
    const imagePath = await stageRiskImage({ root: this.root, source, category, srcPath, sha256 });
    return { imagePath, sha256, phash: await phashHexOf(imagePath) };
  }

  private write(record: ParsedRiskRecord, image: StoredImage | null): Outcome {
    const counterpart = findCounterpart(record);
    if (!counterpart) return this.create(record, image);

    switch (counterpart.relation) {
      case "conflict":
        return { status: "skipped", reason: "E_REF_CONFLICT：库内同 external_ref 记录的 verdict 不同" };
      // Adds no snapshot and no batch item, but remembers the entry, so that negative samples of
      // this package can still name it.
      case "existing":
        this.remember(record, counterpart.entry.id);
        return { status: "duplicated" };
      case "merged":
        this.merge(record, counterpart.entry, image);
        return { status: "merged" };
    }
  }

  private create(record: ParsedRiskRecord, image: StoredImage | null): Outcome {
    const { kind, keywords, negativeOf } = record;
    const isNegative = kind === "negative";
    // A negative sample gets its target's name in place of the picture fields. Spreading a null
    // image adds nothing.
    const entryId = riskStore.insert({
      ...mainFieldsOf(record),
      ...(isNegative ? { negativeOf } : image),
      ...exportedSwitchesOf(record),
      kind,
      keywords,
      snapshots: [this.snapshotOf(record)],
      batchId: this.id,
    });
    riskStore.addImportBatchItem(this.id, entryId, isNegative ? "negative" : "new");
    this.remember(record, entryId);
    return { status: isNegative ? "negative" : "imported", entryId };
  }

  private merge(record: ParsedRiskRecord, entry: RiskEntry, image: StoredImage | null): void {
    const switchedOn = !entry.enabled && switchesOn(record, entry);
    // The main fields change together or not at all: "temu" (100) replaces a "manual" (90) verdict
    // even with a milder one, while "cloud" (60) does not. Keywords and the snapshot are handed
    // over either way.
    riskStore.mergeEntry(entry.id, {
      ...(shouldReplaceVerdict(entry, record) && mainFieldsOf(record)),
      imagePath: image?.imagePath,
      unionKeywords: record.keywords,
      snapshots: [{ ...this.snapshotOf(record), ...(switchedOn && { switchedOn }) }],
    });
    if (switchedOn) riskStore.setEnabled([entry.id], true);
    riskStore.addImportBatchItem(this.id, entry.id, "merged");
  }

  private remember({ externalRef, kind, title }: ParsedRiskRecord, entryId: number): void {
    // An image without a reference is left out, since different images may share a title. For
    // other kinds the title stands in for a missing reference, and a later record of the same name
    // takes its place.
    if (externalRef || kind !== "image") this.refToEntry.set(externalRef ?? title, entryId);
  }

  private findTarget(negativeOf: string): RiskEntry | null {
    const id = this.refToEntry.get(negativeOf);
    if (id !== undefined) return riskStore.getById(id);
    // Only a name this batch has not remembered is tried as a digest, from 12 hex digits up to the
    // full 64 of SHA-256. "ABCDEF012345" is looked up in lower case, while "abc123" is too short
    // and gives null.
    return /^[0-9a-f]{12,64}$/i.test(negativeOf) ? riskStore.getByShaPrefix(negativeOf.toLowerCase()) : null;
  }

  private snapshotOf(record: ParsedRiskRecord): RiskMergedSnapshot {
    const { source, verdict, score, title, description, externalRef, productId, occurredAt, raw } = record;
    return {
      source,
      verdict,
      score,
      title,
      description,
      externalRef,
      productId,
      at: occurredAt,
      raw,
      batchId: this.id,
    };
  }
}

function mainFieldsOf(record: ParsedRiskRecord) {
  // Keywords, kind and picture are missing on purpose, because create and merge each treat them in
  // their own way.
  const { source, verdict, category, title, description, platform, score, externalRef, productId } = record;
  return { source, verdict, category, title, description, platform, score, externalRef, productId };
}
