/*
 * Checks the numbering of item codes against a test database with five groups. Two groups share a
 * code and two have none, the cases in which several groups must draw on one count. Each test
 * opens its own counters, all for store 1 and category 1.
 */
import { openTestDb, rowsOf, type TestRows } from "@kit/db";
import { expect, it } from "vitest";
import { type CountedGroup, seqService } from "./store";

const dogs = { id: 1, code: "DOG" };
const puppies = { id: 2, code: "DOG" };
const cats = { id: 3, code: "CAT" };
const plain = { id: 4, code: null };
const blank = { id: 5, code: "" };

function openCounters(rows: TestRows = {}) {
  const db = openTestDb({ groups: [dogs, puppies, cats, plain, blank], ...rows });
  return {
    db,
    allocate: (group: CountedGroup, count = 1) =>
      seqService.allocateForGroup(db.connection, 1, 1, group, count),
    advance: (group: CountedGroup, seq: number) =>
      seqService.advanceForGroup(db.connection, 1, 1, group, seq),
  };
}

it("hands out consecutive runs, with one count for all groups without a code", () => {
  const { allocate } = openCounters();

  expect([allocate(cats, 3), allocate(cats, 2), allocate(cats)]).toEqual([1, 4, 6]);
  // The null and the empty code share one counter, while the dogs start at 1 on their own.
  expect([allocate(plain), allocate(blank), allocate(plain), allocate(dogs)]).toEqual([1, 2, 3, 1]);
});

it("counts groups of the same code as one, from the highest of their counters", () => {
  const { db, allocate } = openCounters({
    seq_counter: [
      { store_id: 1, category_id: 1, group_id: dogs.id, current_seq: 7 },
      { store_id: 1, category_id: 1, group_id: puppies.id, current_seq: 2 },
    ],
  });

  // The higher counter, 7, decides: the puppies get 8 and 9, the dogs 10.
  expect([allocate(puppies, 2), allocate(dogs), allocate(cats)]).toEqual([8, 10, 1]);

  // The puppies' own row has moved along to 10, so the count survives the deletion.
  db.connection.prepare("DELETE FROM groups WHERE id = ?").run(dogs.id);
  expect(allocate(puppies)).toBe(11);
});

it("goes on above a recorded number and never back", () => {
  const { allocate, advance } = openCounters();

  advance(dogs, 5);
  advance(dogs, 3);

  expect(allocate(puppies, 5)).toBe(6);
});

// Allocating throws, whereas recording silently ignores such a number. Neither may leave a row
// behind.
it.each([0, -1, Number.NaN])("neither allocates nor records %d", (number) => {
  const { db, allocate, advance } = openCounters();

  expect(() => allocate(cats, number)).toThrow("分配数量必须大于 0");
  advance(cats, number);

  expect(rowsOf(db, "seq_counter")).toEqual([]);
});

it("gives out no number with a seventh digit", () => {
  const { allocate, advance } = openCounters();
  advance(dogs, 999_997);

  // Takes 999,998 and 999,999, the last number with six digits.
  expect(allocate(dogs, 2)).toBe(999_998);
  expect(() => allocate(dogs)).toThrow("序号已用完");
});
