// Counters go by the ids of a store, category and group, item codes by their codes. A deleted group's codes
// may still be on sale, so its count is kept under its codes for the next group that carries them.

import { dbService } from "@main/services/db";
import { type CountedGroup, seqService } from "@main/services/seq";
import { settingsService } from "@main/services/settings";
import { SETTING_KEYS } from "@shared/constants";
import type { ArchiveLevel } from "@shared/types";
import { LEVEL_COLUMNS } from "../placed-images";

interface CodedGroup extends CountedGroup {
  storeId: number;
  categoryId: number;
  /** "A_T_DOG", or "A_T_" for a group without a code. */
  codes: string;
}

/** Belongs in the transaction that deletes the store, category or group, ahead of the deletion. */
export function keepCountsOf(level: ArchiveLevel, id: number): void {
  const { connection } = dbService;
  for (const group of listCodedGroups(level, id)) {
    const count = seqService.highestForGroup(connection, group.storeId, group.categoryId, group);
    // Another group of the same code has no counter of its own until a number is drawn.
    seqService.advanceForGroup(connection, group.storeId, group.categoryId, group, count);
    if (count > keptCountOf(group)) settingsService.set(keyOf(group), String(count));
  }
}

export function resumeCountOf(newGroupId: number): void {
  const { connection } = dbService;
  for (const group of listCodedGroups("group", newGroupId)) {
    seqService.advanceForGroup(connection, group.storeId, group.categoryId, group, keptCountOf(group));
  }
}

function listCodedGroups(level: ArchiveLevel, id: number): CodedGroup[] {
  return dbService.connection
    .prepare<[number], CodedGroup>(`
      SELECT g.id, g.code, g.store_id AS storeId, g.category_id AS categoryId,
        concat(s.code, '_', c.code, '_', g.code) AS codes
      FROM groups g JOIN stores s ON s.id = g.store_id JOIN categories c ON c.id = g.category_id
      WHERE g.${level === "group" ? "id" : LEVEL_COLUMNS[level]} = ?`)
    .all(id);
}

function keptCountOf(group: CodedGroup): number {
  return Number(settingsService.get(keyOf(group)) ?? 0);
}

function keyOf({ codes }: CodedGroup): string {
  return `${SETTING_KEYS.deletedGroupSeq}:${codes}`;
}
