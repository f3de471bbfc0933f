import { writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { archiveDesign } from "@kit/archive";
import { openTestDb, useLibraryRoot } from "@kit/db";
import { testShell } from "@kit/shell";
import { listFiles } from "@kit/tree";
import { connectionState } from "@main/services/connection-state";
import { moveLibraryFileToTrash, trashBucketName } from "@main/services/library";
import { expect, it, onTestFinished } from "vitest";
import { settleInterruptedSwap } from "./recovery";

it("leaves the files alone while another computer is writing the library", async () => {
  openTestDb();
  const root = useLibraryRoot();
  const filePath = await archiveDesign({ id: 1 });
  const bucket = trashBucketName("delete");
  // What a kill in the middle of a deletion leaves.
  moveLibraryFileToTrash(root, filePath, bucket);
  const note = JSON.stringify({ filePaths: [filePath], bucket });
  writeFileSync(join(testShell().info.userDataDir, "unfinished-swap.json"), note);

  connectionState.libraryOpenOn = "店长";
  onTestFinished(() => {
    connectionState.libraryOpenOn = null;
  });
  await settleInterruptedSwap();
  expect(listFiles(root)).toEqual([`_trash/${bucket}/${basename(filePath)}`]);

  connectionState.libraryOpenOn = null;
  await settleInterruptedSwap();
  expect(listFiles(root)).toEqual([filePath]);
});
