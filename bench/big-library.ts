// A database as large as our biggest sellers have, built in seconds. It has records only, no files.
import { createHash } from "node:crypto";
import { join } from "node:path";
import { afterTest } from "@kit/cleanup";
import { seededRandom } from "@kit/images";
import { tempDir } from "@kit/temp";
import { normalize } from "@kit/vectors";
import { dbService } from "@main/services/db";
import { namingService } from "@main/services/naming";
import { vectorStore } from "@main/services/vector";

export interface BigLibraryOptions {
  imageCount?: number;
  /** Adds a few seconds. Without vectors every image is "pending". */
  vectors?: boolean;
  /** Where the database goes; by default a temporary folder. */
  userDataDir?: string;
}

interface BigGroup {
  storeId: number;
  categoryId: number;
  groupId: number;
  storeCode: string;
  categoryCode: string;
  groupCode: string | null;
  groupName: string;
  /** Every image that is placed in the group, reused ones included, in the order of their numbers. */
  imageIds: number[];
}

export interface BigLibrary {
  userDataDir: string;
  /** From 1 upwards, without gaps. */
  imageIds: number[];
  groups: BigGroup[];
  imageIdsOfStore(storeId: number): number[];
}

const STORE_CODES = ["A", "B", "C", "D"];
const CATEGORY_CODES = ["T", "M", "P", "HD"];
const GROUP_CODES = ["DOG", "CAT", "XMAS", "SEA", null];
/** The store that each of ten imports in a row goes to. */
const STORE_OF_IMPORT = [1, 2, 1, 2, 1, 3, 1, 2, 1, 3];
const IMAGES_PER_IMPORT = 250;
const REUSING_STORE = 4;
const THEME_COUNT = 200;

/**
 * Opens `dbService` on a new library. Store 1 holds half of the images, store 2 three tenths and store 3
 * the rest; store 4 reuses every tenth image. Each store has 4 categories of 5 groups, one without a code.
 */
export function buildBigLibrary(options: BigLibraryOptions = {}): BigLibrary {
  const { imageCount = 100_000, vectors = false, userDataDir = tempDir() } = options;
  const imageIds = Array.from({ length: imageCount }, (_, index) => index + 1);
  dbService.init(userDataDir);
  afterTest(() => dbService.close());

  const groups = dbService.transaction(() => {
    const groups = insertStructure();
    insertImages(imageIds, groups, vectors ? "ok" : "pending");
    insertCounters();
    if (vectors) vectorStore.bulkUpsert(imageIds.map((imageId) => ({ imageId, vec: designVector(imageId) })));
    return groups;
  });
  dbService.connection.pragma("wal_checkpoint(TRUNCATE)");

  const imageIdsOfStore = (storeId: number) =>
    groups.filter((group) => group.storeId === storeId).flatMap((group) => group.imageIds);
  return { userDataDir, imageIds, groups, imageIdsOfStore };
}

const COMMON_DIRECTION = noise(-1);
const THEME_DIRECTIONS = Array.from({ length: THEME_COUNT }, (_, theme) => noise(-2 - theme));

/**
 * The vector of an image, or with a higher id of a design that is not in the library. As with CLIP, no two
 * designs are far apart: about 0.6, and about 0.75 within a theme (ids that are equal modulo 200).
 */
export function designVector(imageId: number): Float32Array {
  const theme = THEME_DIRECTIONS[imageId % THEME_COUNT]!;
  const vec = noise(imageId);
  for (let i = 0; i < vec.length; i++)
    vec[i] = 0.775 * COMMON_DIRECTION[i]! + 0.387 * theme[i]! + 0.5 * vec[i]!;
  return normalize(vec);
}

function noise(seed: number): Float32Array {
  const random = seededRandom(seed);
  const vec = new Float32Array(512);
  for (let i = 0; i < vec.length; i++) vec[i] = random() - 0.5;
  return vec;
}

function insert(sql: string, ...values: unknown[]): number {
  return Number(dbService.connection.prepare(sql).run(...values).lastInsertRowid);
}

function insertStructure(): BigGroup[] {
  return STORE_CODES.flatMap((storeCode) => {
    const storeId = insert("INSERT INTO stores (name, code) VALUES (?, ?)", `店铺${storeCode}`, storeCode);
    return CATEGORY_CODES.flatMap((categoryCode) => {
      const categoryId = insert(
        "INSERT INTO categories (store_id, name, code) VALUES (?, ?, ?)",
        ...[storeId, `品类${categoryCode}`, categoryCode],
      );
      return GROUP_CODES.map((groupCode) => {
        const groupName = `分组${groupCode ?? ""}`;
        const groupId = insert(
          "INSERT INTO groups (store_id, category_id, name, code) VALUES (?, ?, ?, ?)",
          ...[storeId, categoryId, groupName, groupCode],
        );
        return { storeId, categoryId, groupId, storeCode, categoryCode, groupCode, groupName, imageIds: [] };
      });
    });
  });
}

function insertImages(imageIds: number[], groups: BigGroup[], vectorStatus: string): void {
  const groupsOfStore = STORE_CODES.map((code) => groups.filter((group) => group.storeCode === code));
  const pickGroup = (storeId: number, turn: number) => {
    const choice = groupsOfStore[storeId - 1]!;
    return choice[turn % choice.length]!;
  };

  for (const id of imageIds) {
    const batch = Math.floor((id - 1) / IMAGES_PER_IMPORT);
    const round = Math.floor(batch / STORE_OF_IMPORT.length);
    const home = takeSlot(pickGroup(STORE_OF_IMPORT[batch % STORE_OF_IMPORT.length]!, round), id);
    const time = importTime(batch, id);
    insertImage(id, home, time, vectorStatus);
    insertPlacement(id, home.code, home, "import", time);
    if (id % 10 === 0)
      insertPlacement(id, home.code, takeSlot(pickGroup(REUSING_STORE, batch), id), "reuse", time);
  }
}

interface Slot {
  group: BigGroup;
  seq: number;
  code: string;
}

function takeSlot(group: BigGroup, imageId: number): Slot {
  const seq = group.imageIds.push(imageId);
  const { storeCode, categoryCode, groupCode } = group;
  return { group, seq, code: namingService.build({ storeCode, categoryCode, groupCode, seq }) };
}

/** One import a day from 2025 on, fifty images to the second. */
function importTime(batch: number, imageId: number): string {
  const second = Math.floor(((imageId - 1) % IMAGES_PER_IMPORT) / 50);
  return new Date(Date.UTC(2025, 0, 1 + batch, 10, 0, second)).toISOString().slice(0, 19).replace("T", " ");
}

function insertImage(id: number, { group, seq, code }: Slot, importedAt: string, vectorStatus: string): void {
  const filePath = join(group.storeCode, group.categoryCode, group.groupName, `${code}.png`);
  const fileHash = createHash("sha256").update(code).digest("hex");
  insert(
    `INSERT INTO images (id, store_id, category_id, group_id, seq, name, original_filename, file_path,
       file_hash, title, imported_at, vector_status, unavailable, width, height, format, size_bytes)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, 2000, 2000, 'png', 1500000)`,
    ...[id, group.storeId, group.categoryId, group.groupId, seq, code, `design-${id}.png`, filePath],
    ...[fileHash, `图案 ${id}`, importedAt, vectorStatus, id % 47 === 0 ? 1 : 0],
  );
}

function insertPlacement(imageId: number, imageName: string, slot: Slot, origin: string, time: string): void {
  const { storeId, categoryId, groupId } = slot.group;
  insert(
    `INSERT INTO placements (image_id, image_name, store_id, category_id, group_id, seq, code, origin, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    ...[imageId, imageName, storeId, categoryId, groupId, slot.seq, slot.code, origin, time],
  );
}

function insertCounters(): void {
  insert(`
    INSERT INTO seq_counter (store_id, category_id, group_id, current_seq)
    SELECT g.store_id, g.category_id, iif(g.code IS NULL, 0, g.id), max(p.seq)
    FROM placements p JOIN groups g ON g.id = p.group_id GROUP BY g.id`);
}
