/*
 * Checks that write channels of four feature modules refuse with the same code once the library is
 * a remote one. The registrations run first, then the switch to the remote library, then the
 * write.
 */
import { useLibraryRoot } from "@kit/db";
import { useRemoteLibrary } from "@kit/remote";
import { request } from "@kit/shell";
import { registerImportIpc } from "@main/modules/import";
import { registerLabelIpc } from "@main/modules/labels";
import { registerPlacementsIpc } from "@main/modules/placements";
import { registerTrashIpc } from "@main/modules/trash";
import { expect, it } from "vitest";

const target = { storeId: 1, categoryId: 1, groupId: 1 };

// Each row holds a function, so its request is sent only after the channels exist and the library
// is remote.
it.each([
  ["a label", () => request("labels:create", { name: "狗" })],
  ["an import", () => request("import:run", { folder: "/", ...target })],
  ["a reuse", () => request("placements:reuse", { imageIds: [1], ...target })],
  ["a restore", () => request("trash:restore", { ids: [] })],
  ["a purge", () => request("trash:purge", { all: true })],
])("refuses %s on a copy of a host's library", async (_, write) => {
  useLibraryRoot();
  for (const register of [registerLabelIpc, registerImportIpc, registerPlacementsIpc, registerTrashIpc])
    register();
  useRemoteLibrary();

  await expect(write()).rejects.toMatchObject({ code: "E_REMOTE_READONLY" });
});
