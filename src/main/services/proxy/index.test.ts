/*
 * Runs the proxy service against real temporary folders and real pictures, and checks what then
 * lies in the `_proxy` folder. Each test gets its own root and source from `setUp`, so none sees
 * another's files, though all share the one `proxyService` and its memory of what boards show.
 * File times are set by hand where age or freshness decides, and failures of the disk are brought
 * about on purpose.
 */
import { copyFileSync, existsSync, readdirSync, readFileSync, utimesSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { basename, join } from "node:path";
import { fillDiskDuringNextWrite } from "@kit/full-disk";
import { makeImage } from "@kit/images";
import { tempDir } from "@kit/temp";
import { systemError, writeTree } from "@kit/tree";
import { sharp } from "@main/lib/sharp";
import { hashService } from "@main/services/hash";
import { expect, it, vi } from "vitest";
import { proxyService } from ".";

// The spies still call the real functions, so files are really written and deleted; only the sweep
// test makes one `rm` fail.
vi.mock("node:fs/promises", { spy: true });

/**
 * The source lies outside the root, so that a test can expect the root to be empty in the end.
 */
function setUp(filename = "design.png") {
  const root = tempDir();
  const folder = join(root, "_proxy");
  const listProxies = () => (existsSync(folder) ? readdirSync(folder) : []);
  return { root, source: join(tempDir(), filename), listProxies };
}

it.each([
  { alpha: false, extension: "jpg", format: "jpeg" },
  { alpha: true, extension: "png", format: "png" },
])("makes a $format named by the content when alpha is $alpha", async ({ alpha, extension, format }) => {
  const { root, source } = setUp();
  await makeImage(source, { width: 400, height: 300, alpha });

  const proxy = await proxyService.ensure(root, source);

  const hash = await hashService.sha256(source);
  expect(proxy).toBe(join(root, "_proxy", `${hash.slice(0, 16)}.${extension}`));
  // The long edge is brought to 1080 even for a smaller picture: 400 x 300 grows by 2.7 to 1080 x
  // 810.
  expect(await sharp(proxy).metadata()).toMatchObject({ format, width: 1080, height: 810, hasAlpha: alpha });
});

it("reuses a proxy until its source is newer", async () => {
  const { root, source } = setUp();
  const proxy = await proxyService.ensure(root, await makeImage(source));
  // The marker text shows whether the file was reused, since a new rendering would overwrite it.
  writeFileSync(proxy, "the first proxy");
  utimesSync(proxy, 1000, 1000);

  // Equal times still count as up to date; one second more on the source, below, makes the proxy
  // stale.
  utimesSync(source, 1000, 1000);
  expect(readFileSync(await proxyService.ensure(root, source), "utf8")).toBe("the first proxy");

  utimesSync(source, 1001, 1001);
  expect(await sharp(await proxyService.ensure(root, source)).metadata()).toMatchObject({ width: 1080 });
});

it("gives identical files one whole proxy, also when asked at the same time", async () => {
  const { root, source, listProxies } = setUp();
  // The copy has the same bytes and so the same hash, which leads both calls to one path.
  copyFileSync(await makeImage(source), `${source}.copy.png`);

  const [proxy, other] = await Promise.all([
    proxyService.ensure(root, source),
    proxyService.ensure(root, `${source}.copy.png`),
  ]);

  expect({ other, files: listProxies() }).toEqual({ other: proxy, files: [basename(proxy)] });
  // Decoding to raw pixels reads the whole picture, with three bytes for each pixel as there is no
  // alpha.
  expect(await sharp(proxy).raw().toBuffer()).toHaveLength(1080 * 1080 * 3);
});

it("names a file that is no picture, and leaves nothing for it", async () => {
  const { root, source, listProxies } = setUp("笔记.png");
  // `ensure` gets past the alpha check, which takes an unreadable file for opaque, and fails only
  // in rendering.
  writeFileSync(source, "not a picture");

  await expect(proxyService.ensure(root, source)).rejects.toMatchObject({
    code: "E_PROXY_DECODE_FAILED",
    message: expect.stringMatching(/^图片损坏或格式不支持：笔记\.png（.*不是支持的图片格式.*）$/),
  });
  expect(listProxies()).toEqual([]);
});

it("fails with the read error when the source is missing", async () => {
  const { root, source } = setUp();
  await expect(proxyService.ensure(root, source)).rejects.toMatchObject({ code: "ENOENT" });
});

it("blames a full disk, not the picture, and leaves no half-written proxy", async () => {
  const { root, source, listProxies } = setUp();
  await makeImage(source);
  fillDiskDuringNextWrite();

  await expect(proxyService.ensure(root, source)).rejects.toThrow(`图库文件夹所在的磁盘空间不足：${root}，`);
  expect(listProxies()).toEqual([]);
});

it("removes the proxy of one content, or all of them", async () => {
  const { root, source, listProxies } = setUp();
  const kept = await proxyService.ensure(root, await makeImage(source));
  // The same path now holds other content, so its hash and proxy differ. The `remove` below hashes
  // the new content and must leave the first proxy.
  await proxyService.ensure(root, await makeImage(source, { alpha: true }));

  await proxyService.remove(root, await hashService.sha256(source));
  expect(listProxies()).toEqual([basename(kept)]);

  await proxyService.clear(root);
  // The second call finds no folder and must still succeed.
  await proxyService.clear(root);
  expect(readdirSync(root)).toEqual([]);
});

it("spares what a board shows, what the library holds, and what is new", async () => {
  const { root, source, listProxies } = setUp();
  const onBoard = await proxyService.ensureForBoard(root, await makeImage(source));
  // Sixteen hex digits make these valid proxy names; a name of another form, such as `notes.txt`,
  // is passed over whatever its age.
  const [archived, recent, stale] = ["a", "b", "c"].map((digit) => `${digit.repeat(16)}.png`);
  const folder = writeTree(join(root, "_proxy"), {
    [archived!]: "",
    [recent!]: "",
    [stale!]: "",
    "notes.txt": "",
  });
  // Time 0 is far beyond the 30 days, so only `recent` is spared for its age.
  for (const name of [basename(onBoard), archived!, stale!, "notes.txt"])
    utimesSync(join(folder, name), 0, 0);

  await proxyService.remove(root, await hashService.sha256(source));
  // This must come after `remove`, whose own `rm` for the format that is not on the board would
  // use up the failure. The first sweep then fails on `stale` and goes on, and the second deletes
  // it.
  vi.mocked(rm).mockRejectedValueOnce(systemError("EBUSY"));
  const sweep = () => proxyService.sweep(root, (hashStart) => hashStart === "a".repeat(16));
  await sweep();
  await sweep();

  expect(listProxies().sort()).toEqual([basename(onBoard), archived, recent, "notes.txt"].sort());
});
