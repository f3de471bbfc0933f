/*
 * Connects the gallery's request channels to the repository. Changes to the library pass through
 * `writeToLibrary`, which refuses them while a task executes or a host's copy is open; reads and
 * the export go straight through. Updating or deleting a store or category takes the longer way of
 * `writeCovered`, which also removes a cover file that is no longer used. Revealing a file has its
 * own checks, because the record may come from another machine.
 */
import { ipcHandle } from "@main/ipc";
import { pathExists } from "@main/lib/files";
import { holdsHostCopy } from "@main/services/connection-state";
import { hashService } from "@main/services/hash";
import { isForeignShare } from "@main/services/lan-path-guard";
import { writeToLibrary } from "@main/services/task";
import { AppError } from "@shared/errors";
import { shell } from "@shell/index";
import { localRoot, shownRoot } from "./image-paths";
import * as gallery from "./repository";
import { coverService } from "./structure/cover-service";

export function registerGalleryIpc(): void {
  registerStructureChannels();
  registerImageChannels();
}

function registerStructureChannels(): void {
  // A function and not a value, because `writeCovered` reads the path twice, before and after the
  // change. It gives undefined once the store is gone.
  const logoOf = (id: number) => gallery.getStore(id)?.logoPath;
  ipcHandle("stores:list", () => gallery.listStores());
  ipcHandle("stores:create", (input) => writeToLibrary(() => gallery.createStore(input)));
  ipcHandle("stores:update", (input) => writeCovered(logoOf, input.id, () => gallery.updateStore(input)));
  ipcHandle("stores:delete", ({ id }) => writeCovered(logoOf, id, () => gallery.deleteStore(id)));

  const sampleOf = (id: number) => gallery.getCategory(id)?.samplePath;
  ipcHandle("categories:list", ({ storeId }) => gallery.listCategories(storeId));
  ipcHandle("categories:create", (input) => writeToLibrary(() => gallery.createCategory(input)));
  ipcHandle("categories:update", (input) =>
    writeCovered(sampleOf, input.id, () => gallery.updateCategory(input)),
  );
  ipcHandle("categories:delete", ({ id }) => writeCovered(sampleOf, id, () => gallery.deleteCategory(id)));

  ipcHandle("entity-prompts:list", (host) => gallery.listEntityPrompts(host.entityType, host.entityId));
  ipcHandle("entity-prompts:create", (input) => writeToLibrary(() => gallery.createEntityPrompt(input)));
  ipcHandle("entity-prompts:update", (input) => writeToLibrary(() => gallery.updateEntityPrompt(input)));
  ipcHandle("entity-prompts:delete", ({ id }) => writeToLibrary(() => gallery.deleteEntityPrompt(id)));

  ipcHandle("groups:list", ({ storeId, categoryId }) => gallery.listGroups(storeId, categoryId));
  ipcHandle("groups:create", (input) => writeToLibrary(() => gallery.createGroup(input)));
  ipcHandle("groups:update", (input) => writeToLibrary(() => gallery.updateGroup(input)));
  ipcHandle("groups:delete", ({ id }) => writeToLibrary(() => gallery.deleteGroup(id)));
}

function registerImageChannels(): void {
  ipcHandle("images:list", (query) => gallery.listImages(query));
  ipcHandle("images:list-ids", (query) => gallery.listImageIds(query));
  ipcHandle("images:detail", ({ id }) => gallery.ensureDetailProxy(id));
  ipcHandle("images:update-meta", (input) => writeToLibrary(() => gallery.updateMeta(input)));
  ipcHandle("images:replace", ({ id, filePath }) => writeToLibrary(() => gallery.replaceImage(id, filePath)));
  ipcHandle("images:import-meta-csv", (metaMap) => writeToLibrary(() => gallery.importMetaCsv(metaMap)));
  ipcHandle("images:set-unavailable", ({ ids, unavailable }) =>
    writeToLibrary(() => gallery.setUnavailable(ids, unavailable)),
  );
  ipcHandle("images:delete", ({ ids }) => writeToLibrary(() => gallery.deleteImages(ids)));
  ipcHandle("images:reveal", ({ id }) => revealImage(id));
  ipcHandle("images:thumb-path", ({ id }) => gallery.getImageDetail(id).thumbPath);
  ipcHandle("images:absolute-paths", ({ ids }) => gallery.listAbsolutePaths(ids));
  ipcHandle("labels:counts", (query) => gallery.listLabelCounts(query));
  // It stays outside `writeToLibrary` because it changes no record and has to work while a task
  // executes.
  ipcHandle("images:export", (request) => gallery.exportImages(request));
  ipcHandle("images:search-by-image", (request) => gallery.searchByImage(request));
}

/** A write to a store or category, followed by deleting the cover that it has left behind. */
function writeCovered<T>(
  coverOf: (id: number) => string | null | undefined,
  id: number,
  change: () => T,
): Promise<T> {
  // Reading the old path, the change and the comparison share one guarded step, so a refused write
  // touches no cover.
  return writeToLibrary(() => {
    // This must come before the change, which overwrites or deletes the only record of the old
    // path.
    const previous = coverOf(id);
    // The change has to be done when it returns: with one that still waited, the next line would
    // compare the old path with itself. If it throws, the cover stays.
    const result = change();
    // From `old.png` to `new.png` the old file is deleted; after a change of name alone both reads
    // agree and nothing happens. A first cover gets here too, with `previous` null. The deletion
    // is not awaited, so the reply does not depend on it.
    if (coverOf(id) !== previous) void coverService.safeDelete(previous);
    return result;
  });
}

async function revealImage(id: number): Promise<void> {
  const { absolutePath, fileHash } = gallery.getImageDetail(id);
  // Windows logs in to any server whose folder is looked for, and this one may be known to the host alone.
  const isElsewhere = isForeignShare(shownRoot() ?? "", [localRoot() ?? ""]);
  // A host's path may lie on a drive that both machines share, or name another design of this one.
  const isSameDesign = async () => !holdsHostCopy() || (await hashService.sha256(absolutePath)) === fileHash;
  // The order matters. The check of the server only compares paths and must come before
  // `pathExists`, which would already contact it. The hash comes last, because it needs an
  // existing file and reads all of it; for this machine's own library it is skipped, so a file
  // edited since its import can still be revealed.
  if (isElsewhere || !(await pathExists(absolutePath)) || !(await isSameDesign()))
    throw new AppError("E_FS_NOT_FOUND", "文件不存在，请先执行同步盘点");
  await shell.system.revealFile(absolutePath);
}
