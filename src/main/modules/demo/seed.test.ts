/*
 * Checks that seeding is refused before it writes a shop: first without a library root, then with
 * a root but hardly any free space.
 */
import { openTestDb, rowsOf, useLibraryRoot } from "@kit/db";
import { dbService } from "@main/services/db";
import { libraryService } from "@main/services/library";
import { expect, it, vi } from "vitest";
import { seedDemoLibrary } from "./seed";

it("creates no shop while the library cannot take its pictures", async () => {
  openTestDb({});
  // Read before the first try, for comparison after both refusals.
  const shops = rowsOf(dbService, "stores");

  await expect(seedDemoLibrary()).rejects.toMatchObject({ code: "E_FS_NO_LIBRARY_ROOT" });
  useLibraryRoot();
  vi.spyOn(libraryService, "freeSpace").mockResolvedValue(99);
  await expect(seedDemoLibrary()).rejects.toMatchObject({ code: "E_FS_DISK_FULL" });

  expect(rowsOf(dbService, "stores")).toEqual(shops);
});
