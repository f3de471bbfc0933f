/*
 * Measures the start-up check, the full scan and the trash on a library of 100,000 designs whose
 * files are empty shells. The files on disk are made to agree with the image table, so a scan
 * should find nothing to do. The designs are then moved into one folder, on disk and in the table
 * together, and scanned again. The trash section comes last because it takes files out of the
 * library.
 */
import { mkdirSync, renameSync, truncateSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { tempDir } from "@kit/temp";
import { SyncTask, syncService } from "@main/modules/inventory";
import { dbService } from "@main/services/db";
import { ingestRepository } from "@main/services/ingest";
import {
  listTrash,
  moveLibraryFileToTrash,
  purgeTrashEntries,
  trashBucketName,
} from "@main/services/library";
import { settingsService } from "@main/services/settings";
import { taskManager } from "@main/services/task";
import { thumbnailService } from "@main/services/thumbnail";
import { buildBigLibrary } from "./big-library";
import { heading, report, reportLongRun, reportTime } from "./tools";

const TRASHED_COUNT = 10_000;

buildBigLibrary();
const { libraryRoot: root } = settingsService.update({ libraryRoot: tempDir() });
const scan = () => taskManager.submit(new SyncTask()).promise;

heading("Inventory of 100,000 designs with their thumbnails");
// A design of a size of its own is not read, so that empty files of that size will do.
dbService.connection.exec("UPDATE images SET size_bytes = id");
for (const { id, name, file_path } of ingestRepository.listAllImagesLite()) {
  // The first two parts of a name are the store and the category, which the thumbnail's path
  // needs.
  const [storeCode, categoryCode] = name.split("_");
  touch(join(root, file_path), id);
  touch(thumbnailService.thumbPath(root, storeCode!, categoryCode!, name));
}
await reportTime("start-up check", () => syncService.startupCheck(), 50);
const { missing, unregistered, thumbsRepaired } = await reportLongRun("full scan, 60 group folders", scan);
// Zero as long as files, thumbnails and table agree. Another figure means that the scan's time
// includes repairs or differences.
report("  differences and repairs", String(missing.length + unregistered.length + thumbsRepaired), "aim: 0");

gatherInOneFolder();
await reportLongRun("full scan, all designs in one folder", scan);

heading("Trash of 10,000 designs");
for (const { id, file_path } of ingestRepository.listAllImagesLite()) {
  // Stopping here is right only if the images are listed by ascending id; otherwise fewer than
  // 10,000 would be moved.
  if (id > TRASHED_COUNT) break;
  const meta = { kind: "delete", originalRelPath: file_path, imageId: id } as const;
  moveLibraryFileToTrash(root, file_path, trashBucketName("delete"), meta);
}
await reportLongRun("first page of the list", () => listTrash(root));
await reportLongRun("purging everything", () => purgeTrashEntries(root, { all: true }));

function touch(path: string, sizeBytes = 0): void {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, "");
  // Extends the empty file to the wanted length without writing its content: the design with id
  // 70,000 becomes 70,000 bytes long, just what size_bytes was set to.
  truncateSync(path, sizeBytes);
}

/**
 * Moves each file and records its new path in the same pass. With everything in one folder, image
 * names have to be unique, or one rename would replace another's file.
 */
function gatherInOneFolder(): void {
  mkdirSync(join(root, "all"));
  dbService.transaction(() => {
    for (const { id, name, file_path } of ingestRepository.listAllImagesLite()) {
      const relPath = join("all", `${name}.png`);
      renameSync(join(root, file_path), join(root, relPath));
      ingestRepository.updateImagePath(id, relPath);
    }
  });
}
