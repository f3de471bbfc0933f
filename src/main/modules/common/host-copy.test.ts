/*
 * Checks what changes once the library on show is a copy of a host's. Writes must be refused, and
 * local labels must not turn up on host images that merely share an id. The tests start from the
 * same local rows, switch over with `useRemoteLibrary`, and send requests to the handlers
 * registered beforehand.
 */
import { openTestDb, useLibraryRoot } from "@kit/db";
import { useRemoteLibrary } from "@kit/remote";
import { request } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { vectorAt } from "@kit/vectors";
import { registerConvertIpc } from "@main/modules/convert";
import { registerGalleryIpc } from "@main/modules/gallery";
import { registerImportIpc } from "@main/modules/import";
import { registerLabelIpc } from "@main/modules/labels";
import { registerPlacementsIpc } from "@main/modules/placements";
import { registerTrashIpc } from "@main/modules/trash";
import { beforeEach, expect, it } from "vitest";

const target = { storeId: 1, categoryId: 1, groupId: 1 };

beforeEach(() => {
  useLibraryRoot();
  // Both images have the same vector but only image 1 has the label, so the label can be suggested
  // for image 2.
  openTestDb({
    images: [1, 2].map((id) => ({ id, vector_status: "ok" })),
    placements: [{ image_id: 1 }],
    vec_embeddings: [1, 2].map((rowid) => ({ rowid, embedding: vectorAt(1) })),
    image_labels: [{ image_id: 1, label_id: 1 }],
    clip_templates: [{ id: 1 }],
  });
  registerLabelIpc();
  registerImportIpc();
  registerPlacementsIpc();
  registerTrashIpc();
  registerGalleryIpc();
  registerConvertIpc();
});

// The requests are wrapped in functions, so they are sent after the switch and not while the table
// is built.
it.each([
  ["a label", () => request("labels:create", { name: "狗" })],
  ["an import", () => request("import:run", { folder: "/", ...target })],
  ["a reuse", () => request("placements:reuse", { imageIds: [1], ...target })],
  ["a restore", () => request("trash:restore", { ids: [] })],
  ["a purge", () => request("trash:purge", { all: true })],
  ["deleting a template", () => request("convert:template-delete", { id: 1 })],
  ["exporting this machine's files", () => request("images:export", { ids: [1], outputDir: tempDir() })],
])("refuses %s on a copy of a host's library", async (_, write) => {
  useRemoteLibrary();

  // The code matters: a request that failed for its sparse arguments would reject too, but prove
  // nothing.
  await expect(write()).rejects.toMatchObject({ code: "E_REMOTE_READONLY" });
});

it("does not show this machine's labels on the host's images of the same ids", async () => {
  // Each reading comes to 1 on the local library. `notUntagged`, for example, is two images less
  // the one without a label.
  const labelled = async () => ({
    detail: (await request("images:detail", { id: 1 })).labels.length,
    counts: (await request("labels:counts", {})).length,
    inStore: (await request("labels:list", { storeId: 1 }))[0]?.imageCount,
    filtered: (await request("images:list-ids", { labelIds: [1] })).length,
    notUntagged: 2 - (await request("images:list-ids", { untagged: true })).length,
    suggested: (await request("labels:ai-suggest", { imageId: 2 })).length,
  });
  // Keeps just the readings that differ, so a failure names them. It also proves that they can see
  // labels, without which the zeros below would mean little.
  expect(Object.entries(await labelled()).filter(([, count]) => count !== 1)).toEqual([]);

  useRemoteLibrary();

  // Now both images count as untagged, so even `notUntagged` is 2 - 2 = 0.
  expect(Object.entries(await labelled()).filter(([, count]) => count !== 0)).toEqual([]);
});
