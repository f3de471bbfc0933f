/*
 * Sends real HTTP requests to a running service and compares the answers with what a partner
 * should get. A test overrides just the dependencies it is about. The helper made by serve reduces
 * an answer to its status and either the refusal's code or the body, so that most expectations fit
 * in one pair.
 */
import { once } from "node:events";
import { get, request } from "node:http";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { serveStandIn } from "@kit/stand-in-host";
import { tempDir } from "@kit/temp";
import { systemError, writeTree } from "@kit/tree";
import { encodeSnapshot } from "@main/server-host/encode-snapshot";
import { SNAPSHOT_TABLE_NAMES } from "@shared/api";
import { AppError } from "@shared/errors";
import { expect, it } from "vitest";
import type { ServerAppDeps } from "./index";

const MIB = 1024 * 1024;
const UPLOAD = "/api/v1/upload/staging";

type Body = string | Buffer<ArrayBuffer>;

async function serve(deps: Partial<ServerAppDeps> = {}) {
  const { baseUrl } = (await serveStandIn(deps)).address;
  // The body decides the rest of the request: text goes as JSON, a buffer as raw bytes, and no
  // body makes it a GET. An empty text is still posted.
  const send = (route: string, body?: Body, authorization = "Bearer secret") => {
    const type = typeof body === "string" ? "application/json" : "application/octet-stream";
    const method = body === undefined ? "GET" : "POST";
    return fetch(baseUrl + route, { method, body, headers: { authorization, "content-type": type } });
  };
  /** The status, with the refusal's code or else the body. */
  const ask = async (...request: Parameters<typeof send>) => {
    const response = await send(...request);
    const body = Object(await response.json());
    return [response.status, response.ok ? body : body.error?.code];
  };
  return { send, ask };
}

// The whole header is compared, so the scheme's case counts. Without a token the 503 comes before
// the comparison; otherwise "Bearer null" would match the text built from null.
it.each([
  ["secret", "", 401, "E_UNAUTHORIZED"],
  ["secret", "bearer secret", 401, "E_UNAUTHORIZED"],
  ["secret", "Bearer secret2", 401, "E_UNAUTHORIZED"],
  [null, "Bearer null", 503, "E_SERVER_NOT_READY"],
])("with the token %s, answers %j only with the ping and the handshake", async (token, sent, ...refusal) => {
  const { ask } = await serve({ getToken: () => token });
  const reads = [
    "health",
    "files/raw?path=/a",
    "upload/staging?stageDir=/a",
    "snapshot/version",
    "snapshot/db",
    "snapshot/vectors",
  ];

  for (const route of reads) expect(await ask(`/api/v1/${route}`, undefined, sent), route).toEqual(refusal);
  // A body that was read first would be refused for its syntax.
  for (const route of [UPLOAD, "/api/invoke/stores:list"])
    expect(await ask(route, "{", sent)).toEqual(refusal);
  expect((await ask("/elsewhere", "{", sent))[0]).toBe(404);
  expect(await ask("/api/ping", undefined, sent)).toEqual([200, { ok: true }]);
  expect((await ask("/api/v1/handshake", undefined, sent))[0]).toBe(200);
});

it("shakes hands unless the partner names another version", async () => {
  const { ask } = await serve({ getLibraryRoot: () => null });
  const features = ["gallery.read", "snapshot", "snapshot.generation", "write.import", "write.dedupe"];
  const info = { apiVersion: 3, appVersion: "9.9.9", serverName: "Gravomi", features, libraryRoot: "" };

  // "0" is not above zero and "x" is not a number, so neither is compared with version 3, whereas
  // "04" reads as 4 and is refused.
  for (const version of ["3", "0", "x"])
    expect(await ask(`/api/v1/handshake?version=${version}`)).toEqual([200, info]);
  expect(await ask("/api/v1/handshake?version=04")).toEqual([409, "E_VERSION_MISMATCH"]);
});

it.each([
  ["192.168.1.5:5231", 200],
  ["[fe80::1]:5231", 200],
  ["LAPTOP:5231", 200],
  ["laptop.local", 200],
  ["laptop.stranger.example:5231", 403],
  ["127.0.0.1.stranger.example", 403],
])("answers the handshake for %s with %i", async (host, status) => {
  const { baseUrl } = (await serveStandIn()).address;
  // The connection still goes to the test's own server; just the name in the header changes.
  const request = get(`${baseUrl}/api/v1/handshake`, { headers: { host } });
  const [response] = await once(request, "response");

  expect(response.resume().statusCode).toBe(status);
});

it("holds few unfinished uploads, and takes the others afterwards", async () => {
  const { baseUrl, token } = (await serveStandIn()).address;
  const upload = () => {
    const headers = { authorization: `Bearer ${token}`, "content-type": "application/octet-stream" };
    return request(`${baseUrl}${UPLOAD}?stageDir=/s&filename=a.png`, { method: "POST", headers });
  };
  // Destroying a request makes it emit an error, which would be thrown if nobody listened.
  const stalled = Array.from({ length: 4 }, () => upload().on("error", () => {}));
  // Their bodies never end, so they occupy the four places for reading uploads.
  for (const each of stalled) each.write("half");
  const last = upload();
  last.end("whole");
  const answered = once(last, "response").then(([response]) => response.resume().statusCode);

  // The sleep yields undefined, so this holds only if the fifth upload is still unanswered after
  // 200 ms. Breaking off one of the four then gives it a place.
  expect(await Promise.race([answered, sleep(200)])).toBeUndefined();
  stalled[0]?.destroy();
  expect(await answered).toBe(200);
  for (const each of stalled) each.destroy();
});

// A handler gets the first argument alone, so [1,2] answers 1. Arguments that are no list, or an
// empty body, give it undefined, which JSON leaves out of the answer. "constructor" must not be
// found on an object's prototype.
it.each<[string, string, number, unknown]>([
  ["images:list", '{"args":[1,2]}', 200, { ok: true, data: 1 }],
  ["images:list", '{"args":"x"}', 200, { ok: true }],
  ["images:list", "", 200, { ok: true }],
  ["images:detail", "{}", 200, { ok: false, error: { code: "E_UNKNOWN", message: "坏了" } }],
  ["images:delete", "{}", 404, "E_CHANNEL_NOT_ALLOWED"],
  ["constructor", "{}", 404, "E_CHANNEL_NOT_ALLOWED"],
])("forwards %s %s", async (channel, body, ...answer) => {
  const { ask } = await serve({
    invokeHandlers: {
      "images:list": (first) => first,
      "images:detail": () => Promise.reject(new Error("坏了")),
    },
  });

  expect(await ask(`/api/invoke/${channel}`, body)).toEqual(answer);
});

it("takes the ids of a whole library, and the largest picture", async () => {
  const { ask } = await serve({ invokeHandlers: { "images:export": (ids) => Object(ids).length } });
  // About 3.5 MB of JSON, more than the framework takes by default. The picture of 50 MiB exceeds
  // even the 32 MiB set for JSON, and passes because uploads are counted against their own limit.
  const ids = JSON.stringify({ args: [Array(500_000).fill(123_456)] });

  expect(await ask("/api/invoke/images:export", ids)).toEqual([200, { ok: true, data: 500_000 }]);
  expect(await ask(`${UPLOAD}?stageDir=/s&filename=a.png`, Buffer.alloc(50 * MIB))).toEqual([
    200,
    { ok: true, data: { path: "/s/a.png", sizeBytes: 50 * MIB } },
  ]);
});

it("sends the file that the path resolves to, under that file's type", async () => {
  const file = join(writeTree(tempDir(), { "a.JPG": "picture" }), "a.JPG");
  // The requested name and the file differ in extension, which shows that the type comes from the
  // file; its capitals are lowered for the lookup.
  const { send, ask } = await serve({ resolveLibraryFile: (path) => (path === "/a.webp" ? file : null) });

  const response = await send("/api/v1/files/raw?path=/a.webp");

  expect(await response.text()).toBe("picture");
  expect(Object.fromEntries(response.headers)).toMatchObject({
    "content-type": "image/jpeg",
    "content-length": "7",
    etag: expect.stringMatching(/^W\/"7-[\w.]+"$/),
  });
  expect(await ask("/api/v1/files/raw?path=/b")).toEqual([404, "E_FS_NOT_FOUND"]);
  expect(await ask("/api/v1/files/raw")).toEqual([400, "E_FS_BAD_PATH"]);
});

// The first two are refused before anything is written, so their error plays no part. An error's
// own code is passed on, and one without a code gets the route's.
it.each<[string, string, unknown, number, string]>([
  ["stageDir=/s", "x", null, 400, "E_UPLOAD_BAD_PARAMS"],
  ["stageDir=/s&filename=a", "", null, 400, "E_UPLOAD_EMPTY"],
  ["stageDir=/s&filename=a", "x", new AppError("E_INVALID_STAGE_DIR", ""), 403, "E_INVALID_STAGE_DIR"],
  ["stageDir=/s&filename=a", "x", systemError("ENOSPC"), 422, "ENOSPC"],
  ["stageDir=/s&filename=a", "x", new Error(), 422, "E_UPLOAD_FAILED"],
])("refuses the upload %s of %j (%s)", async (query, content, error, ...refusal) => {
  const { ask } = await serve({ writeStageFile: () => Promise.reject(error) });

  expect(await ask(`${UPLOAD}?${query}`, Buffer.from(content))).toEqual(refusal);
});

it("sends every snapshot table, parents first, and no other", async () => {
  const { ask } = await serve({
    exportDbSnapshot: () => encodeSnapshot({ settings: [{}], images: [{ id: 1 }] }),
  });

  const [, snapshot] = await ask("/api/v1/snapshot/db");

  // Key order survives JSON, so this checks the sequence of the tables as well.
  expect(Object.keys(snapshot)).toEqual(SNAPSHOT_TABLE_NAMES);
  expect(snapshot).toMatchObject({ stores: { table: "stores", rows: [] }, images: { rows: [{ id: 1 }] } });
});

// A limit of 0 counts as missing and becomes 500, while -3 is raised to 1. With 501 vectors, 0 +
// 500 leaves one more to fetch, and 1 + 500 leaves none.
it.each([
  ["limit=0&offset=-10", 0, 500, true],
  ["limit=5000&offset=x", 0, 2000, false],
  ["limit=-3&offset=1.5", 1, 1, true],
  ["offset=1", 1, 500, false],
])("reads the vector page %s of 501", async (query, offset, limit, hasMore) => {
  const { ask } = await serve({ exportVectorPage: () => ({ items: [], total: 501 }) });

  expect(await ask(`/api/v1/snapshot/vectors?${query}`)).toEqual([
    200,
    { items: [], total: 501, offset, limit, hasMore },
  ]);
});
