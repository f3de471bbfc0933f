/*
 * Plays through what settleInterruptedSwap does with a note left by a kill when the records or the
 * library are not this computer's to judge. Each test builds the state on the disk by hand,
 * changes the shared connectionState around the call and then lists the files.
 */
import { writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { archiveDesign } from "@kit/archive";
import { openTestDb, useLibraryRoot } from "@kit/db";
import { testShell } from "@kit/shell";
import { listFiles } from "@kit/tree";
import { connectionState } from "@main/services/connection-state";
import { hashService } from "@main/services/hash";
import { moveLibraryFileToTrash, trashBucketName } from "@main/services/library";
import { expect, it, onTestFinished } from "vitest";
import { settleInterruptedSwap } from "./recovery";

/**
 * The file name must be the one that note.ts reads, or the recovery finds no note and does
 * nothing.
 */
const leaveNote = (note: object) =>
  writeFileSync(join(testShell().info.userDataDir, "unfinished-swap.json"), JSON.stringify(note));

it("leaves the files alone while another computer is writing the library", async () => {
  openTestDb();
  const root = useLibraryRoot();
  const filePath = await archiveDesign({ id: 1 });
  const bucket = trashBucketName("delete");
  // What a kill in the middle of a deletion leaves.
  moveLibraryFileToTrash(root, filePath, bucket);
  leaveNote({ filePaths: [filePath], bucket });

  connectionState.libraryOpenOn = "店长";
  onTestFinished(() => {
    connectionState.libraryOpenOn = null;
  });
  await settleInterruptedSwap();
  expect(listFiles(root)).toEqual([`_trash/${bucket}/${basename(filePath)}`]);

  // The first call kept the note, so this one can still bring the file back.
  connectionState.libraryOpenOn = null;
  await settleInterruptedSwap();
  expect(listFiles(root)).toEqual([filePath]);
});

it("judges no archived design by the records of a host that was joined while the drive woke up", async () => {
  const db = openTestDb();
  const root = useLibraryRoot();
  const filePath = await archiveDesign({ id: 1 });
  const fileHash = await hashService.sha256(join(root, filePath));
  // What a kill right after the archiving leaves.
  leaveNote({ filePath, fileHash, thumbPath: "_thumbs/1.webp" });

  // Not awaited yet: the records change while the recovery waits for the library root. Judged by
  // the host's hash, the swap would look uncommitted and its place taken, and the sound file would
  // go to the trash.
  const settled = settleInterruptedSwap();
  db.connection.exec("UPDATE images SET file_hash = 'of the host''s design with this code'");
  connectionState.snapshotActive = true;
  onTestFinished(() => {
    connectionState.snapshotActive = false;
  });
  await settled;

  expect(listFiles(root)).toEqual([filePath]);
});
