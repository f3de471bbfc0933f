import { randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readlinkSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import { openTestDb, useLibraryRoot } from "@kit/db";
import { makeImage } from "@kit/images";
import { loggedMessages } from "@kit/log";
import { testShell } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { sharp } from "@main/lib/sharp";
import { proxyService } from "@main/services/proxy";
import { beforeEach, describe, expect, it } from "vitest";
import { pathOfFileUrl, registerFileProtocol } from "./file-protocol";

const urlOf = (path: string) => `gravomi-file://${pathToFileURL(path).pathname}`;

async function get(url: string) {
  const response = await testShell().fetchFile(url);
  return `${response.status} ${await response.text()}`;
}

function put(path: string, content: string | Buffer): string {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
  return path;
}

beforeEach(() => {
  openTestDb();
  registerFileProtocol();
});

it.each([
  ["gravomi-file:///D:/lib/A/T/A_T_000001.png", "D:/lib/A/T/A_T_000001.png"],
  ["gravomi-file:///d%3A/lib/a.png?v=12ab", "d:/lib/a.png"],
  ["gravomi-file:////nas/share/a.png", "//nas/share/a.png"],
])("reads %s as %s", (url, path) => {
  expect(pathOfFileUrl(url)).toBe(path);
});

it("serves the fallback proxy folder, and nothing else, while no library is configured", async () => {
  const folder = proxyService.fallbackProxyRoot();
  const proxy = put(join(folder, "_proxy", "a.jpg"), "proxy");
  const database = join(dirname(folder), "gravomi.db");

  expect(await get(urlOf(proxy))).toBe("200 proxy");
  expect(await get(urlOf(folder))).toBe("403 Forbidden");
  expect(await get(`${urlOf(folder)}/..%2Fgravomi.db`)).toBe("403 Forbidden");
  expect(loggedMessages("WARN")).toContain(`[gravomi-file] 403 尚未配置图库文件夹: ${database}`);
});

it("serves staged and exported files, and nothing else of the temporary folder", async () => {
  const { tempDir: systemTemp } = testShell().info;
  const staged = put(join(systemTemp, "gravomi-import", "stg-1", "a.png"), "staged");
  const exported = put(join(systemTemp, "gravomi-gallery-export-1", "a.png"), "exported");
  const foreign = put(join(systemTemp, "other-program", "a.png"), "foreign");

  const answers = [staged, exported, foreign, `${staged}.gone`].map((path) => get(urlOf(path)));

  expect(await Promise.all(answers)).toEqual([
    "200 staged",
    "200 exported",
    "403 Forbidden",
    "403 Forbidden",
  ]);
});

it("answers a broken address with 500 and logs it every time", async () => {
  expect(await get("gravomi-file:///%E4%B8")).toBe("500 Internal Error");
  await get("gravomi-file:///%E4%B8");

  expect(loggedMessages("ERROR")).toHaveLength(2);
});

describe("with a library", () => {
  let root: string;
  beforeEach(() => {
    root = useLibraryRoot();
  });

  it.each([
    ["a thumbnail", 2_000],
    ["a large picture", 1_000_001],
  ])("serves %s whole, whatever its name and version", async (_, sizeBytes) => {
    const content = randomBytes(sizeBytes);
    const path = put(
      join(root, "A", process.platform === "win32" ? "小 狗#1%.PNG" : "小 狗#1?%.PNG"),
      content,
    );

    const response = await testShell().fetchFile(`${urlOf(path)}?v=12ab`);

    expect(Object.fromEntries(response.headers)).toMatchObject({
      "content-type": "image/png",
      "content-length": String(sizeBytes),
    });
    expect(content.equals(Buffer.from(await response.arrayBuffer()))).toBe(true);
  });

  it.runIf(process.platform === "linux")("closes a file whose transfer ends or is broken off", async () => {
    const path = put(join(root, "a.png"), randomBytes(2_000_000));
    const timesOpen = () =>
      readdirSync("/proc/self/fd")
        .map((fd) => `/proc/self/fd/${fd}`)
        .filter((link) => existsSync(link) && readlinkSync(link) === path).length;

    const whole = await testShell().fetchFile(urlOf(path));
    const brokenOff = await testShell().fetchFile(urlOf(path));
    expect(timesOpen()).toBe(2);
    await whole.arrayBuffer();
    await brokenOff.body!.cancel();

    expect(timesOpen()).toBe(0);
  });

  it("goes on serving the pictures of an open board when another library is chosen", async () => {
    const proxy = put(join(root, "_proxy", "a.jpg"), "proxy");
    await get(urlOf(proxy));

    useLibraryRoot();

    expect(await get(urlOf(proxy))).toBe("200 proxy");
  });

  it.each([
    ["design.tif", 96],
    ["large, under another ending.png", 900],
  ])("serves the TIFF %j in a form that the window draws", async (name, width) => {
    const path = join(root, name);
    await sharp(await makeImage(join(root, "a.png"), { width }))
      .tiff({ compression: "none" })
      .toFile(path);

    const response = await testShell().fetchFile(urlOf(path));

    expect(response.headers.get("content-type")).toBe("image/png");
    expect(await sharp(Buffer.from(await response.arrayBuffer())).metadata()).toMatchObject({
      format: "png",
      width,
    });
  });

  it("serves an older JPEG thumbnail until the WebP exists", async () => {
    const webp = join(root, "_thumbnails", "A", "T", "A_T_000001.webp");
    put(webp.replace(".webp", ".jpg"), "old");

    const legacy = await testShell().fetchFile(urlOf(webp));
    expect([legacy.headers.get("content-type"), await legacy.text()]).toEqual(["image/jpeg", "old"]);

    put(webp, "new");
    expect(await get(urlOf(webp))).toBe("200 new");
  });

  it("gives away no file outside the library, by whatever way it is asked for", async () => {
    const outside = tempDir();
    const secret = put(join(outside, "secret.jpg"), "secret");
    mkdirSync(join(outside, "folder"));
    mkdirSync(join(root, "_thumbnails"), { recursive: true });
    symlinkSync(join(outside, "folder"), join(root, "linked"));
    symlinkSync(secret, join(root, "_thumbnails", "link.jpg"));

    expect({
      direct: await get(urlOf(secret)),
      root: await get(urlOf(root)),
      link: await get(urlOf(join(root, "_thumbnails", "link.jpg"))),
      linkAsOlderThumbnail: await get(urlOf(join(root, "_thumbnails", "link.webp"))),
      parentOfLink: await get(`${urlOf(root)}/linked%2F..%2Fsecret.jpg`),
    }).toEqual({
      direct: "403 Forbidden",
      root: "403 Forbidden",
      link: "403 Forbidden",
      linkAsOlderThumbnail: "500 Internal Error",
      parentOfLink: "500 Internal Error",
    });
    expect(loggedMessages("WARN")[0]).toBe(`[gravomi-file] 403 路径不在图库目录内: ${secret}`);
  });

  it("logs a missing file once, until a thousand other failures have passed", async () => {
    const missing = urlOf(join(root, "gone.png"));
    const timesLogged = () => loggedMessages("WARN").filter((line) => line.endsWith("gone.png")).length;

    expect([await get(missing), await get(missing)]).toEqual(["500 Internal Error", "500 Internal Error"]);
    expect(timesLogged()).toBe(1);

    for (let i = 0; i < 1000; i++) await get(urlOf(`/elsewhere/${i}.png`));
    await get(missing);
    expect(timesLogged()).toBe(2);
  });
});
