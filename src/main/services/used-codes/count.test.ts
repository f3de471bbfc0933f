/*
 * Runs `countUsedCodes` on a library folder on disk: it must fail when the record of used codes is
 * unreadable, and otherwise lift the group's count to the highest number among its files.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { openTestDb, useLibraryRoot } from "@kit/db";
import { writeTree } from "@kit/tree";
import { ingestRepository } from "@main/services/ingest";
import { expect, it, vi } from "vitest";
import { countUsedCodes, rememberFilelessCodes } from "./index";

// The drive takes longer to wake up than anybody waits for a picture. No code may be drawn before it has been asked.
vi.mock("@main/lib/patience", () => ({ patiently: async () => undefined }));

it("lets no code be drawn while the record of the used ones cannot be read", async () => {
  const target = {
    store: { id: 1, code: "A" },
    category: { id: 1, code: "T" },
    group: { id: 1, code: "DOG", name: "狗" },
  };
  // A folder in the file's place exists but cannot be read as one. Remembering codes only logs
  // that, while counting has to pass the error on.
  mkdirSync(join(useLibraryRoot(), ".gravomi-library/used-codes.json"), { recursive: true });

  expect(() => rememberFilelessCodes(["A_T_DOG_000007"])).not.toThrow();
  await expect(countUsedCodes(target)).rejects.toThrow();
});

// Listing A/T shows only "猫", so the deeper folder is found through the group's own name. "Dog"
// must not be dropped as the folder of "dog", which has another code.
it.each([
  ["a group whose folder lies deeper", "猫/狗"],
  ["a group whose name another one has in other letters", "Dog"],
])("counts the files of %s", async (_, name) => {
  openTestDb({
    groups: [
      { id: 1, name, code: "DOG" },
      { id: 2, name: "dog", code: "CAT" },
    ],
  });
  writeTree(useLibraryRoot(), { [`A/T/${name}/A_T_DOG_000007.png`]: "" });
  const group = { id: 1, code: "DOG", name };

  await countUsedCodes({ store: { id: 1, code: "A" }, category: { id: 1, code: "T" }, group });

  expect(ingestRepository.highestGroupSeq(1, 1, group)).toBe(7);
});
