/*
 * Pins down how the two sides treat an unreadable record: writing to it is given up quietly, while
 * counting fails, since a count taken as zero could give out a used code again.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { useLibraryRoot } from "@kit/db";
import { expect, it } from "vitest";
import { countUsedCodes, rememberFilelessCodes } from "./index";

it("lets no code be drawn while the record of the used ones cannot be read", async () => {
  const target = {
    store: { id: 1, code: "A" },
    category: { id: 1, code: "T" },
    group: { id: 1, code: "DOG", name: "狗" },
  };
  mkdirSync(join(useLibraryRoot(), ".gravomi-library/used-codes.json"), { recursive: true });

  expect(() => rememberFilelessCodes(["A_T_DOG_000007"])).not.toThrow();
  await expect(countUsedCodes(target)).rejects.toThrow();
});
