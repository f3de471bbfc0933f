// The library on which the aims for a large one are measured, and the same with 1,000 designs beside it.
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { installTestShell } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { writeTree } from "@kit/tree";
import { dbService } from "@main/services/db";
import { namingService } from "@main/services/naming";
import { settingsService } from "@main/services/settings";
import { toBlob, toRowId, vectorStore } from "@main/services/vector";
import { designVector } from "./big-library";

export interface LargeLibraryOptions {
  /** Groups, reuses, risk entries and deleted files go by this number; shops and labels are always as many. */
  imageCount?: number;
  /** Of the designs and the risk entries. Adds half a minute. */
  vectors?: boolean;
}

export interface LargeLibrary {
  /** The application can be started on it once `dbService` is closed. */
  userDataDir: string;
  libraryRoot: string;
  imageCount: number;
}

interface Group {
  id: number;
  storeId: number;
  categoryId: number;
  codes: { storeCode: string; categoryCode: string; groupCode: string };
  /** The last number given out. */
  seq: number;
}

const STORE_COUNT = 12;
const CATEGORY_CODES = ["T", "M", "P"];
const LABEL_COUNT = 300;

/** With a fifth of all designs, and in its first category a quarter of all groups. */
export const LARGEST_STORE = { storeId: 1, categoryId: 1 };
/** Of the first by hand 9,500 and 2,900 links, of the third half of all designs by AI. */
export const LARGEST_LABELS = { taughtMost: 1, taughtWell: 2, widest: 3 };

/** Opens `dbService` on a new library. Its designs are records without files. */
export function buildLargeLibrary({
  imageCount = 100_000,
  vectors = false,
}: LargeLibraryOptions = {}): LargeLibrary {
  const { userDataDir } = installTestShell().info;
  dbService.init(userDataDir);
  dbService.transaction(() => {
    insertImages(imageCount, insertGroups(imageCount * 0.08));
    insertLabels(imageCount);
    insertRiskEntries(imageCount * 0.05);
    if (vectors) insertVectors(imageCount);
  });
  dbService.connection.pragma("wal_checkpoint(TRUNCATE)");

  const { libraryRoot } = settingsService.update({ libraryRoot: tempDir() });
  // Without one of its own folders the program would take the drive for unplugged.
  mkdirSync(join(libraryRoot, "_thumbnails"));
  fillTrash(libraryRoot, imageCount * 0.1);
  return { userDataDir, libraryRoot, imageCount };
}

function insertGroups(count: number): Group[] {
  const { connection } = dbService;
  const insertStore = connection.prepare("INSERT INTO stores (id, name, code) VALUES (?, ?, ?)");
  const insertCategory = connection.prepare(
    "INSERT INTO categories (id, store_id, name, code) VALUES (?, ?, ?, ?)",
  );
  const categories = numbersTo(STORE_COUNT).flatMap((storeId) => {
    const storeCode = String.fromCharCode(64 + storeId);
    insertStore.run(storeId, `店铺${storeCode}`, storeCode);
    return CATEGORY_CODES.map((categoryCode, index) => {
      const categoryId = (storeId - 1) * CATEGORY_CODES.length + index + 1;
      insertCategory.run(categoryId, storeId, `品类${categoryCode}`, categoryCode);
      return { storeId, categoryId, storeCode, categoryCode };
    });
  });

  const insertGroup = connection.prepare(
    "INSERT INTO groups (id, store_id, category_id, name, code) VALUES (?, ?, ?, ?, ?)",
  );
  return numbersTo(count).map((id) => {
    const { storeId, categoryId, ...codes } = categories[id <= count / 4 ? 0 : id % categories.length]!;
    insertGroup.run(id, storeId, categoryId, `分组${id}`, `G${id}`);
    return { id, storeId, categoryId, codes: { ...codes, groupCode: `G${id}` }, seq: 0 };
  });
}

/** A tenth goes to the groups of the large category. Three of ten are used by a second shop too. */
function insertImages(count: number, groups: Group[]): void {
  const { connection } = dbService;
  const insertImage = connection.prepare(`
    INSERT INTO images (id, store_id, category_id, group_id, seq, name, original_filename, file_path, file_hash,
      title, note, product_id, imported_at, unavailable, width, height, format, size_bytes)
    VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, datetime('2024-01-01', ?), ?, 2000, 2000, 'png', 1500000)`);
  const insertPlacement = connection.prepare(`
    INSERT INTO placements (image_id, image_name, store_id, category_id, group_id, seq, code, origin)
    VALUES (?, ?, ?, ?, ?, ?, ?, ?)`);
  const place = (id: number, group: Group, homeCode?: string) => {
    const seq = ++group.seq;
    const code = namingService.build({ ...group.codes, seq });
    const slot = [group.storeId, group.categoryId, group.id, seq];
    insertPlacement.run(id, homeCode ?? code, ...slot, code, homeCode ? "reuse" : "import");
    return { code, slot };
  };

  const large = groups.slice(0, groups.length / 4);
  const others = groups.slice(groups.length / 4);
  for (const id of numbersTo(count)) {
    const home = id <= count / 10 ? large[id % large.length]! : others[id % others.length]!;
    const { code, slot } = place(id, home);
    const { storeCode, categoryCode, groupCode } = home.codes;
    insertImage.run(
      ...[id, ...slot, code, `design-${id}.png`],
      `${storeCode}/${categoryCode}/分组${groupCode.slice(1)}/${code}.png`,
      ...[id.toString(16).padStart(64, "0"), `图案 ${id}`, id % 5 ? null : "春季新款"],
      ...[id % 3 ? null : `P-${id}`, `+${id * 9} minutes`, id % 47 ? 0 : 1],
    );
    // Groups that lie three apart belong to neighbouring shops.
    const target = others[(id + CATEGORY_CODES.length) % others.length]!;
    if (id % 10 < 3) place(id, target.storeId === home.storeId ? others.at(-1)! : target, code);
  }
}

function insertLabels(imageCount: number): void {
  const { connection } = dbService;
  const insertLabel = connection.prepare("INSERT INTO labels (id, name) VALUES (?, ?)");
  for (const id of numbersTo(LABEL_COUNT)) insertLabel.run(id, `标签 ${id}`);

  const insertLink = connection.prepare(`
    INSERT INTO image_labels (image_id, label_id, source, confidence) VALUES (?, ?, ?, ?)
    ON CONFLICT DO NOTHING`);
  const rest = LABEL_COUNT - 3;
  for (const id of numbersTo(imageCount)) {
    const share = (id * 7919) % 1000;
    if (share < 95) insertLink.run(id, LARGEST_LABELS.taughtMost, "manual", null);
    else if (share < 124) insertLink.run(id, LARGEST_LABELS.taughtWell, "manual", null);
    else if (share < 190) insertLink.run(id, 4 + (id % rest), "manual", null);
    if (id % 2) insertLink.run(id, LARGEST_LABELS.widest, "ai", 0.8);
    insertLink.run(id, 4 + ((id * 13) % rest), "ai", 0.7);
    insertLink.run(id, 4 + ((id * 31) % rest), "ai", 0.6);
  }
}

function insertRiskEntries(count: number): void {
  const insertEntry = dbService.connection.prepare(`
    INSERT INTO risk_entries (id, category, title, image_path, sha256, phash, keywords_json, compositions_json)
    VALUES (?, 'trademark', ?, ?, ?, ?, ?, '[]')`);
  for (const id of numbersTo(count)) {
    const hash = (BigInt(id) * 0x9e3779b97f4a7c15n) & 0xffffffffffffffffn;
    insertEntry.run(
      ...[id, `商标 ${id}`, `trademark/${id}.png`, id.toString(16).padStart(64, "f")],
      ...[hash.toString(16).padStart(16, "0"), JSON.stringify([`品牌${id}`])],
    );
  }
}

/** They belong to no model yet: the bench that compares them says to which. */
function insertVectors(imageCount: number): void {
  const { connection } = dbService;
  vectorStore.bulkUpsert(numbersTo(imageCount).map((imageId) => ({ imageId, vec: designVector(imageId) })));
  connection.exec("UPDATE images SET vector_status = 'ok'");

  const insertRisk = connection.prepare("INSERT INTO vec_risk_embeddings (rowid, embedding) VALUES (?, ?)");
  for (const id of numbersTo(imageCount * 0.05))
    insertRisk.run(toRowId(id), toBlob(designVector(imageCount + id)));
  connection.exec("UPDATE risk_entries SET embedding_status = 'ok'");
}

/** A hundred files a day, each with the note that says where it came from. */
function fillTrash(libraryRoot: string, count: number): void {
  for (const id of numbersTo(count)) {
    const trashedAt = new Date(Date.UTC(2026, 0, Math.ceil(id / 100), 8, id % 60));
    const bucket = `delete-${trashedAt.toISOString().slice(0, 10).replaceAll("-", "")}`;
    const name = `A_T_OLD_${String(id).padStart(6, "0")}.png`;
    const note = { version: 1, kind: "delete", originalRelPath: `A/T/旧图/${name}`, trashedAt };
    writeTree(libraryRoot, {
      [`_trash/${bucket}/${name}`]: "design",
      [`_trash/${bucket}/${name}.meta.json`]: JSON.stringify(note),
    });
  }
}

function numbersTo(count: number): number[] {
  return Array.from({ length: count }, (_, index) => index + 1);
}
