/*
 * Checks the download of a model file with a real temporary folder and a faked fetch. A working
 * model lies at the target before each test: a failure must leave it whole, a success must replace
 * it. expectOnly proves both the content of the target and that no temporary file stays beside it.
 * The mocked sleep returns at once, so retries cost no time and their waits can be read from its
 * calls.
 */
import { readdir, readFile, rename, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { loggedMessages } from "@kit/log";
import { gate } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { type DownloadModelFileOptions, downloadModelFile, resolveDownloadUrl } from "./index";

vi.mock("node:fs/promises", { spy: true });
vi.mock("node:timers/promises", () => ({ setTimeout: vi.fn() }));

const SHA256_OF_ABC = "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad";
const ADDRESS = "https://mirror.example/models/vision.onnx";

let destPath: string;

beforeEach(async () => {
  destPath = join(tempDir(), "vision.onnx");
  await writeFile(destPath, "the working model");
});

afterEach(() => {
  vi.restoreAllMocks();
  vi.resetAllMocks();
});

/**
 * The limit equals the size of "abc", so each plain success also shows that reaching the limit is
 * allowed.
 */
const download = (options: Partial<DownloadModelFileOptions> = {}) =>
  downloadModelFile({ url: ADDRESS, destPath, maxBytes: 3, ...options });

/** Like the real `fetch`, it follows redirects by itself unless told not to. */
function serve(answer: (url: string) => Response | Promise<Response>) {
  return vi.spyOn(globalThis, "fetch").mockImplementation(async (url, init) => {
    const response = await answer(String(url));
    const location = response.headers.get("location");
    // This fetch is the spy again, so a redirect followed without the caller's doing shows up
    // among the recorded calls.
    return location && init?.redirect !== "manual" ? fetch(new URL(location, String(url))) : response;
  });
}

const redirectTo = (location: string) => new Response(null, { status: 302, headers: { location } });

function bodyOf(...chunks: (string | Error)[]) {
  return new ReadableStream({
    // One chunk per pull: an error raised up front would discard the chunks still queued before
    // it.
    pull(controller) {
      const chunk = chunks.shift();
      if (chunk === undefined) controller.close();
      else if (chunk instanceof Error) controller.error(chunk);
      else controller.enqueue(Buffer.from(chunk));
    },
  });
}

async function expectOnly(content: string) {
  expect(await readdir(dirname(destPath))).toEqual(["vision.onnx"]);
  expect(await readFile(destPath, "utf8")).toBe(content);
}

it("takes the default address for a blank one", () => {
  expect(resolveDownloadUrl(" ")).toMatch(/^https:.*\/main\/.*vision_model_quantized\.onnx$/);
});

it.each([
  [{ "content-length": "3" }, 3],
  [{}, 0],
])("replaces the file, starting over after an interrupted download (%j)", async (headers, total) => {
  await writeFile(`${destPath}.tmp`, "left from last time");
  serve(() => new Response(bodyOf("a", "b", "c"), { headers }));
  // With the clock standing still, progress is reported for the first chunk and at the end, but
  // not for the second byte.
  vi.spyOn(performance, "now").mockReturnValue(0);
  const onProgress = vi.fn();

  expect(await download({ sha256: SHA256_OF_ABC.toUpperCase(), onProgress })).toEqual({ sizeBytes: 3 });

  await expectOnly("abc");
  expect(onProgress.mock.calls).toEqual([
    [1, total],
    [3, total],
  ]);
});

// A row holds the expected message, the options and, where it matters, the response. The redirect
// row points to its own address, so it ends in an error instead of going round forever; the size
// row is one byte over its limit.
it.each<[string, Partial<DownloadModelFileOptions>, (() => Response)?]>([
  ["无法解析下载地址：not a url", { url: " not a url " }],
  ["下载地址必须使用 https，当前协议为 file:", { url: "file:///etc/passwd" }],
  ["下载服务器返回错误 (HTTP 404)，请稍后重试", {}, () => new Response("no", { status: 404 })],
  ["下载服务器返回错误 (HTTP 302)，请稍后重试", {}, () => redirectTo(ADDRESS)],
  ["模型体积超出上限 1 MB，已中止下载", { maxBytes: 2 ** 20 }, () => new Response(Buffer.alloc(2 ** 20 + 1))],
  ["模型校验和不匹配（期望 000000000000…，实际 ba7816bf8f01…）", { sha256: "0".repeat(64) }],
])("keeps the working model after %s", async (message, options, answer = () => new Response("abc")) => {
  serve(answer);

  await expect(download(options)).rejects.toMatchObject({ code: "E_MODEL", message });
  await expectOnly("the working model");
});

it("keeps the working model when the connection breaks", async () => {
  serve(() => new Response(bodyOf("a", new TypeError("terminated"))));

  await expect(download()).rejects.toThrow("请检查网络后重试");
  await expectOnly("the working model");
});

it("follows redirects only while they stay on https", async () => {
  // The http hop leads back to https, so a check of the final address alone would miss it. The
  // relative one resolves against /models/vision.onnx to /cdn/vision.onnx.
  const hops: Record<string, string> = {
    [ADDRESS]: "../cdn/vision.onnx",
    "https://mirror.example/plain": "http://cdn.example/hop",
    "http://cdn.example/hop": "https://cdn.example/vision.onnx",
  };
  const fetched = serve((url) => (hops[url] ? redirectTo(hops[url]) : new Response("abc")));

  await expect(download({ url: "https://mirror.example/plain" })).rejects.toThrow("当前协议为 http:");
  await download();

  await expectOnly("abc");
  expect(fetched.mock.calls.map(([url]) => url)).toEqual([
    "https://mirror.example/plain",
    ADDRESS,
    "https://mirror.example/cdn/vision.onnx",
  ]);
});

it("refuses a second download of a file without disturbing the first", async () => {
  // The first gate tells that the first download has reached its test, the second holds it there,
  // so the refusal is checked while that download is certainly running.
  const [tested, passed] = [gate(), gate()];
  serve(() => new Response("abc"));
  const first = download({
    test: () => {
      tested.open();
      return passed.opened;
    },
  });
  await tested.opened;

  await expect(download()).rejects.toThrow("该模型文件正在下载中，请等待下载完成：vision.onnx");
  // Another target is not blocked, even in a folder that does not exist yet.
  await expect(download({ destPath: join(tempDir(), "new", "text.onnx") })).resolves.toBeDefined();

  passed.open();
  await first;
  await expectOnly("abc");
});

it("tries a held file five times, and leaves it as it was", async () => {
  serve(() => new Response("abc"));
  const held = Object.assign(new Error("held"), { code: "EPERM" });
  // Five rejections use up the tries of the first download, with four waits between them that
  // double from 200 to 1600 ms.
  for (let attempt = 0; attempt < 6; attempt++) vi.mocked(rename).mockRejectedValueOnce(held);

  await expect(download()).rejects.toThrow(
    "模型文件落盘失败（可能被杀毒软件或正在运行的模型占用）：没有访问权限，或文件正被占用",
  );
  await expectOnly("the working model");
  expect(vi.mocked(sleep).mock.calls.flat()).toEqual([200, 400, 800, 1600]);
  expect(loggedMessages("WARN").at(-1)).toBe(
    "[model-source] 模型落盘重试 5/5 失败: EPERM 没有访问权限，或文件正被占用",
  );

  // The sixth rejection is still queued, so this download fails once at the rename before it
  // succeeds.
  await download();
  await expectOnly("abc");
});
