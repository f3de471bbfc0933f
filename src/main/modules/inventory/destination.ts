// Where a file without a record belongs: its group, its item code and its path.

import { extname, join } from "node:path";
import { type ArchiveHierarchy, ingestRepository } from "@main/services/ingest";
import { resolveRealPath } from "@main/services/lan-path-guard";
import { entryAt, libraryService, pathKey, splitLibraryPath } from "@main/services/library";
import { namingService } from "@main/services/naming";
import { AppError } from "@shared/errors";
import type { ParsedName } from "@shared/types";
import { itemCodeOfFile } from "./item-code";

const MAX_TESTED_NUMBERS = 10;

/** The group and the item code that a file asks for. */
export interface Claim extends ArchiveHierarchy {
  /** As the item code has it, which may leave out the code of `group`. */
  groupCode: string | null;
  seq: number;
}

export interface Destination extends Claim {
  name: string;
  filePath: string;
}

export function findClaim(relPath: string): Claim {
  const parsed = itemCodeOfFile(relPath);
  if (!parsed) throw new AppError("E_PARAM", "命名不符合规范，无法补录");

  const { storeCode, categoryCode, groupCode, seq } = parsed;
  const folder = groupFolderOf(relPath, parsed);
  const hierarchy = ingestRepository.resolveArchiveHierarchy(storeCode, categoryCode, groupCode, folder, seq);
  if (!hierarchy || !isNamed(hierarchy, groupCode, folder, seq)) {
    throw new AppError("E_DB_NOT_FOUND", describeMissingPlace(parsed));
  }
  return { ...hierarchy, groupCode, seq };
}

/**
 * The folder may choose among the groups that carry a code, but never stands in for an unknown one. Without a code
 * it has to name the group, unless that has lost its design of this number: one of a deleted group belongs in no other.
 */
function isNamed(
  { store, category, group }: ArchiveHierarchy,
  groupCode: string | null,
  folder: string | null,
  seq: number,
): boolean {
  if (groupCode !== null) return group.code === groupCode;
  const isInFolder = !folder || pathKey(`${folder}/`).startsWith(pathKey(`${group.name}/`));
  const slot = ingestRepository.findPlacementSlot(store.id, category.id, group.id, seq);
  return isInFolder || (slot !== undefined && !slot.alive);
}

/** After a backup was restored, shops and groups that are newer than it have to be created again. */
function describeMissingPlace({ storeCode, categoryCode, groupCode }: ParsedName): string {
  const group = groupCode ? `分组（代号 ${groupCode}）` : "分组";
  return `请先建好店铺（代号 ${storeCode}）、品类（代号 ${categoryCode}）和与文件夹同名的${group}，再盘点一次`;
}

export function isClaimTaken(root: string, relPath: string, claim: Claim): boolean {
  return isTaken(root, relPath, toDestination(root, relPath, claim));
}

/** The claimed number if it is free, else a new one. Numbers that are drawn stay used, whatever follows. */
export function chooseDestination(root: string, relPath: string, claim: Claim): Destination {
  const { store, category, group } = claim;
  let destination = toDestination(root, relPath, claim);
  for (let tested = 0; tested < MAX_TESTED_NUMBERS && isTaken(root, relPath, destination); tested++) {
    const seq = ingestRepository.allocateGroupSeq(store.id, category.id, group, 1);
    destination = toDestination(root, relPath, { ...claim, groupCode: group.code, seq });
  }
  return destination;
}

/** Searched for by the codes, because a restored file has its former folders below other ones. */
function groupFolderOf(relPath: string, { storeCode, categoryCode }: ParsedName): string | null {
  const segments = splitLibraryPath(relPath);
  const storeAt = segments.indexOf(storeCode);
  const categoryAt = segments.indexOf(categoryCode, storeAt + 1);
  return storeAt < 0 || categoryAt < 0 ? null : segments.slice(categoryAt + 1, -1).join("/");
}

function toDestination(root: string, relPath: string, claim: Claim): Destination {
  const { store, category, group, groupCode, seq } = claim;
  const name = namingService.build({ storeCode: store.code, categoryCode: category.code, groupCode, seq });
  const canonical = libraryService.relPath(store.code, category.code, group.name, name + extname(relPath));
  // macOS and Windows ignore letter case: the file in "dog" is at its place when the group is now "Dog".
  const isInPlace = resolveRealPath(join(root, canonical)) === resolveRealPath(join(root, relPath));
  // After files were renamed by hand, another design may lie there. This one keeps its code, and stays where it is.
  const isForeign = !isInPlace && ingestRepository.findByPath(canonical) !== undefined;
  return { ...claim, name, filePath: isInPlace || isForeign ? relPath : canonical };
}

/** An orphan does not take its slot: the file keeps its number and adopts it. */
function isTaken(root: string, relPath: string, destination: Destination): boolean {
  const { store, category, group, seq, name, filePath } = destination;
  return Boolean(
    ingestRepository.findPlacementSlot(store.id, category.id, group.id, seq)?.alive ||
      ingestRepository.findByScopeSeq(store.id, category.id, group.id, seq) ||
      ingestRepository.findByName(name) ||
      ingestRepository.isItemCodePlaced(store.id, category.id, seq, name) ||
      (filePath !== relPath && entryAt(join(root, filePath))),
  );
}
