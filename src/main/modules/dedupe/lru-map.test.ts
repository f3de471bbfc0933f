import { expect, it } from "vitest";
import { LruMap } from "./lru-map";

it("gives up the entry that was neither read nor written for the longest time", () => {
  const map = new LruMap<number>(3);
  for (const key of ["read", "written", "idle"]) map.set(key, 1);
  map.get("read");
  map.set("written", 2);

  map.set("new", 3);

  expect(["read", "written", "idle", "new"].map((key) => map.get(key))).toEqual([1, 2, undefined, 3]);
});
