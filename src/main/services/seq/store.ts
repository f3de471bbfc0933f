import type { Connection } from "@main/services/db";
import { SEQ_DIGITS } from "@shared/constants";
import { AppError } from "@shared/errors";

/** No real group has this id. All groups without a code count under it. */
const CODELESS_GROUPS = 0;

/** One more, and item codes would have a digit too many to be read back. */
const LAST_SEQ = 10 ** SEQ_DIGITS - 1;
/** Far more than any group will ever hold. */
const ROOM_FOR_LATER = 100_000;

/** Whether a number from a file name can be recorded: the group's later numbers all come after it. */
export function leavesRoom(seq: number): boolean {
  return seq <= LAST_SEQ - ROOM_FOR_LATER;
}

export interface CountedGroup {
  id: number;
  /** The empty text counts as no code. */
  code: string | null;
}

/**
 * The counters from which item codes take their numbers. They only ever grow. Every operation runs inside
 * the caller's transaction.
 */
class SeqService {
  /** The first of `count` consecutive numbers that no item code of the group's form has had. */
  allocateForGroup(
    db: Connection,
    storeId: number,
    categoryId: number,
    group: CountedGroup,
    count: number,
  ): number {
    const ownCounter = group.code ? group.id : CODELESS_GROUPS;
    const highest = this.highestForGroup(db, storeId, categoryId, group);
    if (highest + count > LAST_SEQ) {
      throw new AppError("E_STATE", "该分组的序号已用完，请新建一个代号不同的分组，再把图片放进去");
    }
    this.advanceToAtLeast(db, storeId, categoryId, ownCounter, highest);
    const first = this.allocate(db, storeId, categoryId, ownCounter, count);
    this.advanceForGroup(db, storeId, categoryId, group, first + count - 1);
    return first;
  }

  /** The last number handed out or recorded for item codes of the group's form; 0 before the first. */
  highestForGroup(db: Connection, storeId: number, categoryId: number, group: CountedGroup): number {
    return highestOf(db, storeId, categoryId, countersOf(db, storeId, categoryId, group));
  }

  /** Records a number that was taken from a file name, so that later allocations stay above it. */
  advanceForGroup(
    db: Connection,
    storeId: number,
    categoryId: number,
    group: CountedGroup,
    seq: number,
  ): void {
    for (const counter of countersOf(db, storeId, categoryId, group)) {
      this.advanceToAtLeast(db, storeId, categoryId, counter, seq);
    }
  }

  allocate(db: Connection, storeId: number, categoryId: number, groupId: number, count: number): number {
    if (!(count > 0)) throw new AppError("E_PARAM", "分配数量必须大于 0");
    db.prepare(`
      INSERT INTO seq_counter (store_id, category_id, group_id, current_seq) VALUES (?, ?, ?, ?)
      ON CONFLICT DO UPDATE SET current_seq = current_seq + excluded.current_seq`).run(
      storeId,
      categoryId,
      groupId,
      count,
    );
    return highestOf(db, storeId, categoryId, [groupId]) - count + 1;
  }

  advanceToAtLeast(db: Connection, storeId: number, categoryId: number, groupId: number, seq: number): void {
    if (!Number.isFinite(seq) || seq <= 0) return;
    db.prepare(`
      INSERT INTO seq_counter (store_id, category_id, group_id, current_seq) VALUES (?, ?, ?, ?)
      ON CONFLICT DO UPDATE SET current_seq = max(current_seq, excluded.current_seq)`).run(
      storeId,
      categoryId,
      groupId,
      seq,
    );
  }
}

/**
 * An item code names the group's code, not the group, so groups that carry the same code must count as one.
 * Each keeps a row of its own and all rows move together: the count then outlives any one of the groups.
 */
function countersOf(db: Connection, storeId: number, categoryId: number, group: CountedGroup): number[] {
  if (!group.code) return [CODELESS_GROUPS];
  const others = db
    .prepare<[number, number, string, number], number>(
      "SELECT id FROM groups WHERE store_id = ? AND category_id = ? AND code = ? AND id <> ?",
    )
    .pluck()
    .all(storeId, categoryId, group.code, group.id);
  return [group.id, ...others];
}

function highestOf(db: Connection, storeId: number, categoryId: number, counters: number[]): number {
  const highest = db
    .prepare<[number, number, string], number | null>(`
      SELECT max(current_seq) FROM seq_counter
      WHERE store_id = ? AND category_id = ? AND group_id IN (SELECT value FROM json_each(?))`)
    .pluck()
    .get(storeId, categoryId, JSON.stringify(counters));
  return highest ?? 0;
}

export const seqService = new SeqService();
