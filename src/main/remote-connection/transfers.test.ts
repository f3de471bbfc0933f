import { join } from "node:path";
import { useLibraryRoot } from "@kit/db";
import { usePartner } from "@kit/partner";
import { request, testShell } from "@kit/shell";
import { serveStandIn } from "@kit/stand-in-host";
import { tempDir } from "@kit/temp";
import { readTree, writeTree } from "@kit/tree";
import { registerFileProtocol } from "@main/file-protocol";
import type { ServerAppDeps } from "@server/index";
import { AppError } from "@shared/errors";
import { beforeEach, expect, it } from "vitest";

beforeEach(() => {
  usePartner();
  registerFileProtocol();
});

async function connectTo(deps: Partial<ServerAppDeps>) {
  const host = await serveStandIn(deps);
  await request("remote:connect", host.address);
  return host;
}

/** A host that has every file but those named "missing", each with the path that was asked for as its text. */
function echoFiles(path: string): string | null {
  return path.includes("missing") ? null : join(writeTree(tempDir(), { "a.png": path }), "a.png");
}

async function show(path: string): Promise<string> {
  // Each segment is encoded by itself, so the slashes stay separators while "#" or a drive's colon
  // cannot be read as part of the URL's syntax.
  const response = await testShell().fetchFile(
    `gravomi-file://${path.split("/").map(encodeURIComponent).join("/")}`,
  );
  return `${response.status} ${await response.text()}`;
}

/**
 * Gives the data or the error's code, so that both fit in one list of answers. A request that
 * rejects still rejects here.
 */
async function forward(channel: string, ...args: unknown[]) {
  const result = await request("remote:invoke", { channel, args });
  return result.ok ? result.data : result.error.code;
}

it("forwards the listed channels, and counts the host as lost after three calls without an answer", async () => {
  expect(await forward("stores:create")).toBe("E_CHANNEL_NOT_ALLOWED");
  await expect(forward("images:list")).rejects.toMatchObject({ code: "E_REMOTE_NOT_CONNECTED" });
  const host = await connectTo({
    invokeHandlers: {
      "images:list": (query) => query,
      "images:detail": () => Promise.reject(new AppError("E_DB_NOT_FOUND", "图片不存在")),
    },
  });

  const answers = [
    await forward("images:list", { q: "狗" }),
    await forward("images:detail"),
    await forward("tasks:list"),
  ];
  await host.stop();
  // One call more than the limit: the first three fail as unreachable, and the fourth is refused
  // as disconnected.
  for (let call = 0; call < 4; call++) answers.push(await forward("images:list"));

  expect(answers).toEqual([
    { q: "狗" },
    "E_DB_NOT_FOUND",
    "E_CHANNEL_NOT_ALLOWED",
    ...Array(3).fill("E_REMOTE_UNREACHABLE"),
    "E_REMOTE_DISCONNECTED",
  ]);
  // The arrays must have equal length, so this also proves that the failed calls announced the
  // loss just once.
  expect(testShell().events).toMatchObject([
    { payload: { mode: "remote" } },
    { payload: { mode: "disconnected" } },
  ]);
});

it("keeps downloads inside the chosen folder, whatever the host calls them", async () => {
  await connectTo({ resolveLibraryFile: echoFiles });
  // The earlier file has the name of a download that will fail, and must survive it.
  const folder = writeTree(tempDir(), { "out/missing.png": "earlier" });
  const paths = ["D:\\导出\\狗 +&#.png", "/tmp/../../b.png", "/tmp/a/..csv", "C:c.png"];
  // In turn: a file the host lacks, a path without a file name, two endings that Windows would run
  // or follow, and a name that it treats as folder settings.
  const refused = ["/tmp/missing.png", "/tmp/..", "/tmp/图.png.exe", "C:\\a\\设计.lnk", "/tmp/desktop.ini"];

  const result = await request("remote:download-files", {
    paths: [...paths, ...refused],
    destDir: join(folder, "out"),
  });

  expect(result).toEqual({ downloaded: 4, failed: refused });
  // Reads the parent of the chosen folder, so a file that climbed out of "out" would show up.
  expect(readTree(folder)).toEqual({
    "out/狗 +&#.png": paths[0],
    "out/b.png": paths[1],
    "out/..csv": paths[2],
    "out/C_c.png": paths[3],
    "out/missing.png": "earlier",
  });
});

it("never shows this machine's picture for the host's, when both libraries have the same path", async () => {
  const root = writeTree(useLibraryRoot(), {
    "A/1.png": "own",
    "A/missing.png": "own",
    "_proxy/1.jpg": "own",
  });
  await connectTo({ getLibraryRoot: () => root, resolveLibraryFile: echoFiles });

  const shown = ["A/1.png", "A/missing.png", "_proxy/1.jpg", "_proxy/2.jpg"].map((file) =>
    show(`${root}/${file}`),
  );
  // The host's answer counts for A, even when it is a 404. Under _proxy this machine's file is
  // used if there is one, and the host supplies 2.jpg, which is absent here.
  expect(await Promise.all(shown)).toEqual([
    `200 ${root}/A/1.png`,
    "404 Not Found",
    "200 own",
    `200 ${root}/_proxy/2.jpg`,
  ]);

  await request("remote:disconnect");
  expect(await show(`${root}/A/1.png`)).toBe("200 own");
});

it("asks a Windows host for its files by their own paths", async () => {
  await connectTo({ getLibraryRoot: () => "D:\\图库", resolveLibraryFile: echoFiles });

  // The slash before the drive letter belongs to the URL and is gone when the host is asked. The
  // second path lies outside the library root and is still passed on.
  expect([await show("/D:/图库/A/1.png"), await show("/C:/Temp/stg-1/a.png")]).toEqual([
    "200 D:/图库/A/1.png",
    "200 C:/Temp/stg-1/a.png",
  ]);
});
