/*
 * Runs `remoteUploadAll` against a fake host that keeps its upload folders in memory. A test calls
 * it once or twice with the same `session` object, which carries the folder from one call to the
 * next, then looks at what the host holds and which requests it got. Handlers are swapped where
 * the host has to fail.
 */
import { installFakeApi } from "@kit/fake-api";
import type { StagedFile } from "@shared/types";
import { expect, it } from "vitest";
import { remoteUploadAll, type UploadSession } from "./remote-upload";

const item = (filename: string, sizeBytes = 5) => ({ path: `/here/${filename}`, filename, sizeBytes });

/** A host on which every uploaded file has 5 bytes. */
function connectToHost() {
  const folders = new Map<string, StagedFile[]>();
  const refused = new Set<string>();
  const api = installFakeApi({
    "remote:upload-begin": () => {
      // Numbered by the folders opened so far, so "/host/2" in a result proves that a second one
      // was begun.
      const stageDir = `/host/${folders.size + 1}`;
      folders.set(stageDir, []);
      return { stageDir };
    },
    "remote:upload-status": ({ stageDir }) => ({ files: folders.get(stageDir) }),
    "remote:upload-file": ({ stageDir, filename }) => {
      // Checked against the upload name, not the item's own, and before the push, so a refused
      // file leaves no trace in the folder.
      if (refused.has(filename)) throw new Error("连不上主机");
      folders.get(stageDir)!.push({ filename, sizeBytes: 5 });
    },
  });
  const session: { current: UploadSession | null } = { current: null };
  const held = () => folders.get(session.current!.stageDir)!.map((file) => file.filename);
  return { api, refused, session, held };
}

// A suffix is always put on the item's own name: in the second row the third file finds its
// "a_1.png" taken and becomes "a_1_1.png".
it.each([
  ["a.png a.png a.png", "a.png a_1.png a_2.png"],
  ["a.png a.png a_1.png", "a.png a_1.png a_1_1.png"],
  ["a.b.png a.b.png", "a.b.png a.b_1.png"],
  [".hidden .hidden x. x. y y", ".hidden .hidden_1 x. x._1 y y_1"],
  ["a.png A.PNG", "a.png A_1.PNG"],
])("uploads %s as %s", async (own, uploaded) => {
  const { session, held } = connectToHost();
  await remoteUploadAll(
    own.split(" ").map((name) => item(name)),
    session,
  );
  expect(held().join(" ")).toBe(uploaded);
});

it("goes on after a failure, and the next time sends only what is missing", async () => {
  const { api, refused, session, held } = connectToHost();
  // The size 0 of b.png means unknown; the host reports 5 bytes for it, and the second call must
  // still accept it by name.
  const items = [item("a.png"), { ...item("a.png"), path: "/there/a.png" }, item("b.png", 0)];
  const renames = [{ from: "a.png", to: "a_1.png" }];
  refused.add("a_1.png");
  expect(await remoteUploadAll(items, session)).toEqual({ stageDir: "/host/1", failed: ["a.png"], renames });

  refused.clear();
  const progress: string[] = [];
  const onProgress = (done: number, total: number) => progress.push(`${done}/${total}`);
  // The host already holds a.png and b.png, so only a_1.png is sent and lands last. Progress still
  // counts the skipped files, up to 3/3.
  const result = await remoteUploadAll(items, session, onProgress, { kind: "clip-template" });

  expect(result).toEqual({ stageDir: "/host/1", failed: [], renames });
  expect(held()).toEqual(["a.png", "b.png", "a_1.png"]);
  expect(progress).toEqual(["1/3", "2/3", "3/3"]);
  expect(api.sent("remote:upload-file").at(-1)).toMatchObject({
    path: "/there/a.png",
    kind: "clip-template",
  });
});

it("stops at a host's full disk, and frees what it has taken there", async () => {
  const { api, session } = connectToHost();
  const full = Object.assign(new Error("主机磁盘只剩 1MB"), { code: "E_FS_DISK_FULL" });
  api.handlers["remote:upload-file"] = () => Promise.reject(full);

  await expect(remoteUploadAll([item("a.png"), item("b.png")], session)).rejects.toThrow("只剩 1MB");

  expect(api.sent("remote:upload-file")).toHaveLength(1);
  expect([api.sent("import:cleanup-stage"), session.current]).toEqual([[{ dir: "/host/1" }], null]);
});

// The host holds a.png and b.png with 5 bytes each. One file there that the list does not name, or
// names with another known size, is enough to give up the folder.
it.each([
  ["an item was removed", [item("b.png")]],
  ["a file has another size", [item("a.png"), item("b.png", 6)]],
  ["the list is empty", []],
])("starts afresh in a new folder when %s", async (_, items) => {
  const { session, held } = connectToHost();
  await remoteUploadAll([item("a.png"), item("b.png")], session);

  expect((await remoteUploadAll(items, session)).stageDir).toBe("/host/2");
  expect(held()).toEqual(items.map(({ filename }) => filename));
});

it("fails when the host cannot say what it holds, and keeps the folder for the next attempt", async () => {
  const { api, session } = connectToHost();
  api.handlers["remote:upload-status"] = () => Promise.reject(new Error("未连接到主机"));

  await expect(remoteUploadAll([item("a.png")], session)).rejects.toThrow("未连接到主机");
  // The session is stored as soon as the folder is begun, before the status request that fails
  // here.
  expect(session.current).toEqual({ stageDir: "/host/1" });
});
