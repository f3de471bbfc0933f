/*
 * Exercises the general channels end to end: `request` sends a call to its registered handler and
 * gives back the value, or throws an error that carries a code. A fresh test database is opened
 * and the channels are registered before each case. The test shell stands in for the desktop and
 * records opened links and folders, shown dialogs and sent events, which the cases read after the
 * call. Cases that need another platform install a shell of their own first.
 */
import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { openTestDb } from "@kit/db";
import { makeImage } from "@kit/images";
import { logEntries } from "@kit/log";
import { imageTower } from "@kit/onnx";
import { installTestShell, request, testShell } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { sharp } from "@main/lib/sharp";
import { embeddingService } from "@main/services/embedding";
import { announceDownload } from "@main/services/model-download";
import { CLIP_MODEL_DOWNLOAD_URL, SUPPORTED_FORMATS } from "@shared/constants";
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { registerCommonIpc } from "./ipc";

beforeEach(() => {
  openTestDb();
  registerCommonIpc();
});

// `configured` depends on the stored path alone, `exists` on the disk. A root that is not there
// yet can still be stored, because the check for write access is skipped for a missing folder.
it("tells a missing library folder from a library that is not configured", async () => {
  const root = join(tempDir(), "library");
  expect(await request("library:status")).toEqual({ configured: false, exists: false, root: "" });

  await request("settings:set", { libraryRoot: root });
  expect(await request("library:status")).toEqual({ configured: true, exists: false, root });

  // No setting is written here: the status looks at the disk again on each request, so the folder
  // shows up at once.
  mkdirSync(root);
  expect(await request("library:status")).toEqual({ configured: true, exists: true, root });
});

it("opens web links only", async () => {
  await request("app:open-external", { url: "https://example.com" });

  await expect(request("app:open-external", { url: "file:///bin/sh" })).rejects.toMatchObject({
    code: "E_PARAM",
    message: "不支持的外部链接：file:///bin/sh",
  });
  // One entry, although two links were sent: the refused address must be stopped before it reaches
  // the system.
  expect(testShell().opened).toEqual([{ kind: "link", target: "https://example.com" }]);
});

it("downloads the default model when no address is given, and reports the progress", async () => {
  const model = imageTower();
  const headers = { "content-length": String(model.length) };
  // The body of a `Response` can be read only once, so this mock serves a single download.
  const fetch = vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response(model, { headers }));
  onTestFinished(() => fetch.mockRestore());
  onTestFinished(() => embeddingService.dispose());

  expect(await request("embedding:download-model", { url: "" })).toMatchObject({ sizeBytes: model.length });

  expect(fetch.mock.calls[0]?.[0]).toBe(CLIP_MODEL_DOWNLOAD_URL);
  // The last event must show a finished download, with `done` equal to the total that the header
  // announced.
  expect(testShell().events.at(-1)).toEqual({
    channel: "embedding:download-progress",
    payload: { done: model.length, total: model.length },
  });
});

it("lets a reloaded page wait for the end of a download that runs", async () => {
  const model = { path: "/models/cut.onnx", sizeBytes: 1 };
  let finish = () => {};
  // The executor of a promise runs at once, so `finish` already resolves this download when it is
  // called below.
  void announceDownload("removebg", new Promise((resolve) => (finish = () => resolve(model))));
  const wait = () => request("downloads:wait", { kind: "removebg" });

  expect(await request("downloads:running")).toEqual(["removebg"]);
  // Not awaited yet: the answer comes only after `finish()`, and to await it here would hang the
  // test.
  const answer = wait();
  finish();

  expect(await answer).toEqual(model);
  // An ended download is forgotten, so a page that asks too late gets null instead of waiting for
  // ever.
  expect([await request("downloads:running"), await wait()]).toEqual([[], null]);
});

describe("app:open-path", () => {
  // Columns are platform, name and outcome. `designs.v2` shows that a dot alone makes no bundle,
  // and `Tool.APP` is refused on macOS only, whatever the case of its suffix. The link has no
  // telling name, so it must be judged by its target. `Other.plugin` has a suffix that is not in
  // the list and is caught by its `Contents/Info.plist`.
  it.each([
    ["darwin", "designs.v2", "opened"],
    ["win32", "Tool.APP", "opened"],
    ["darwin", "gone", "E_FS_NOT_FOUND"],
    ["win32", "setup.exe", "E_PARAM"],
    ["darwin", "Tool.APP", "E_PARAM"],
    ["darwin", "Tool.APP/.", "E_PARAM"],
    ["darwin", "link-to-tool", "E_PARAM"],
    ["darwin", "Other.plugin", "E_PARAM"],
  ] as const)("on %s, %s: %s", async (platform, name, outcome) => {
    const { opened } = installTestShell({ platform });
    // Registered again after the shell was replaced, so that the channels answer on the shell with
    // the chosen platform.
    registerCommonIpc();
    const dir = tempDir();
    for (const folder of ["designs.v2", "Tool.APP", "Other.plugin/Contents"]) {
      mkdirSync(join(dir, folder), { recursive: true });
    }
    for (const file of ["setup.exe", "Other.plugin/Contents/Info.plist"]) writeFileSync(join(dir, file), "");
    symlinkSync(join(dir, "Tool.APP"), join(dir, "link-to-tool"));

    // The path is put together by hand because `join` would drop the `/.` that one row is about.
    // `invoke` returns the envelope instead of throwing, so one line can compare success and
    // failure.
    const reply = await testShell().invoke("app:open-path", { path: `${dir}/${name}` });

    expect(reply.ok ? "opened" : reply.error.code).toBe(outcome);
    expect(opened).toEqual(reply.ok ? [{ kind: "folder", target: join(dir, name) }] : []);
  });

  it("passes the system's refusal on", async () => {
    vi.spyOn(testShell().system, "openFolder").mockRejectedValue(new Error("no file manager"));

    await expect(request("app:open-path", { path: tempDir() })).rejects.toMatchObject({
      code: "E_FS_LOCKED",
      message: "打开文件夹失败：no file manager",
    });
  });
});

describe("dialogs", () => {
  const title = "选择";
  const images = [{ name: "图片", extensions: SUPPORTED_FORMATS }];

  // The last column holds what the dialog must receive besides the title. An empty list of
  // extensions must give no filter at all.
  it.each([
    ["dialog:pick-images", { defaultPath: "/d" }, { defaultPath: "/d", filters: images, multiple: true }],
    ["dialog:pick-image", {}, { filters: images }],
    ["dialog:pick-file", { extensions: ["csv"] }, { filters: [{ name: "文件", extensions: ["csv"] }] }],
    ["dialog:pick-file", { extensions: [] }, {}],
    ["dialog:pick-folder", { defaultPath: "/d" }, { kind: "folder", defaultPath: "/d" }],
  ] as const)("%s with %j gives the choice, or none when cancelled", async (channel, options, shown) => {
    const pick = () => request(channel, { title, ...(options as object) });
    // One answer is prepared for two requests, so the second counts as cancelled: an empty list
    // where several files can be picked, null elsewhere.
    testShell().answerDialog("/d/a");

    expect([await pick(), await pick()]).toEqual("multiple" in shown ? [["/d/a"], []] : ["/d/a", null]);
    // `shown` is spread last, so the folder row replaces `kind: "files"` with its own kind.
    expect(testShell().dialogsShown[0]).toEqual({ kind: "files", title, ...shown });
  });
});

describe("fs:read-data-uri", () => {
  // Decodes the returned address back into an image, so the cases compare the real format and
  // size.
  async function preview(path: string, maxEdge?: number) {
    const [prefix, base64] = (await request("fs:read-data-uri", { path, maxEdge })).split(",");
    expect(prefix).toBe("data:image/webp;base64");
    return sharp(Buffer.from(base64!, "base64")).metadata();
  }

  // The longer edge is brought down to the limit: 800 × 200 at 320 is scaled by 0.4 to 320 × 80,
  // and at 40 by 0.05 to 40 × 10. The 100 × 50 picture is already inside the limit, so it is not
  // enlarged, and it keeps its alpha channel.
  it.each([
    { source: { width: 800, height: 200 }, shown: { width: 320, height: 80 } },
    { source: { width: 800, height: 200 }, maxEdge: 40, shown: { width: 40, height: 10 } },
    { source: { width: 100, height: 50, alpha: true }, shown: { width: 100, height: 50, hasAlpha: true } },
  ])("shows $source as $shown", async ({ source, maxEdge, shown }) => {
    const path = join(tempDir(), "a.png");
    await makeImage(path, { seed: 1, ...source });

    expect(await preview(path, maxEdge)).toMatchObject({ format: "webp", ...shown });
  });

  // Orientation 6 asks for a quarter turn, so the stored 40 × 20 must come out as 20 × 40.
  it("turns a photo upright", async () => {
    const path = join(tempDir(), "a.jpg");
    const create = { width: 40, height: 20, channels: 3, background: "red" } as const;
    await sharp({ create }).withMetadata({ orientation: 6 }).toFile(path);

    expect(await preview(path)).toMatchObject({ width: 20, height: 40 });
  });

  it("warns once for all the missing files of a folder", async () => {
    for (const name of ["a.png", "b.png", "c.png"]) {
      await expect(preview(`/gone/${name}`)).rejects.toMatchObject({ code: "E_FS_NOT_FOUND" });
    }

    // The array must match in length too: three failed requests, one entry. The handler's set of
    // reported folders lives on between the requests.
    expect(logEntries()).toMatchObject([{ level: "WARN", message: expect.stringContaining("目录 /gone") }]);
  });
});
