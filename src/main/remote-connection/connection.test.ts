import { Readable } from "node:stream";
import { rowsOf } from "@kit/db";
import { loggedMessages } from "@kit/log";
import { hostLibrary, usePartner, wholeLibrary } from "@kit/partner";
import { request, testShell } from "@kit/shell";
import { serveStandIn } from "@kit/stand-in-host";
import { gate } from "@kit/tasks";
import { getRemoteLibraryRoot, status } from "@main/services/connection-state";
import { dbService } from "@main/services/db";
import { settingsService } from "@main/services/settings";
import { vectorStore } from "@main/services/vector";
import type { RemoteStatus } from "@shared/api";
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";

const storeNames = () => rowsOf(dbService, "stores").map(({ name }) => name);
/**
 * A status contributes its mode and any other event an empty array, which flatMap drops.
 */
const modesAnnounced = () =>
  testShell().events.flatMap(({ channel, payload }) =>
    channel === "remote:changed" ? (payload as RemoteStatus).mode : [],
  );

beforeEach(() => usePartner({ stores: [{ name: "本机" }] }));

it("connects to a tidied address, pulls every page of vectors and keeps the token secret", async () => {
  // More vectors than one page holds, so the pull has to go on after the first answer.
  const ids = Array.from({ length: 1001 }, (_, index) => index + 1);
  const { baseUrl } = (await serveStandIn(hostLibrary("主机", ids))).address;

  // The spaces and both trailing slashes must go: the expected `baseUrl` is the one without them.
  const connected = await request("remote:connect", { baseUrl: ` ${baseUrl}// `, token: " secret " });

  expect(connected).toMatchObject({
    mode: "remote",
    baseUrl,
    serverInfo: { appVersion: "9.9.9" },
    error: null,
  });
  expect([vectorStore.count(), getRemoteLibraryRoot(), modesAnnounced()]).toEqual([
    1001,
    "/host/library",
    ["remote"],
  ]);
  // The prefix shows that the token is stored in encoded form and not as it was typed.
  expect(settingsService.get("remote_token")).toMatch(/^enc1:/);
});

// Each entry replaces parts of a valid address. The first is wrong in both parts and is refused
// for the URL, so that is checked before the token. The Chinese token cannot be put into an HTTP
// header at all, but the user gets the same code as for a wrong one.
it.each([
  [{ baseUrl: "HTTP://a", token: "" }, "E_REMOTE_BAD_URL"],
  [{ token: "  " }, "E_REMOTE_BAD_TOKEN"],
  [{ token: "令牌" }, "E_UNAUTHORIZED"],
  [{ token: "wrong" }, "E_UNAUTHORIZED"],
  [{ baseUrl: "http://127.0.0.1:1" }, "E_REMOTE_UNREACHABLE"],
  [{ baseUrl: "http://no such host" }, "E_REMOTE_UNREACHABLE"],
])("refuses the address %j with %s", async (typed, code) => {
  const { address } = await serveStandIn();

  await expect(request("remote:connect", { ...address, ...typed })).rejects.toMatchObject({ code });
});

// The route is looked for anywhere in the URL. A 409 passes the host's own message on to the user.
// The two answers with `apiVersion` 3 differ in their features: without any the host is
// unsupported, with reading alone it still offers no snapshot.
it.each<[string, number, unknown, object]>([
  [
    "handshake",
    409,
    { error: { code: "E", message: "请升级" } },
    { code: "E_VERSION_MISMATCH", message: "请升级" },
  ],
  ["handshake", 401, "", { code: "E_UNAUTHORIZED" }],
  ["handshake", 200, "<html>", { code: "E_REMOTE_BAD_SERVER" }],
  ["handshake", 200, { apiVersion: 3 }, { code: "E_REMOTE_UNSUPPORTED" }],
  ["handshake", 200, { apiVersion: 3, features: ["gallery.read"] }, { code: "E_SNAPSHOT_UNSUPPORTED" }],
  ["snapshot/db", 200, [], { code: "E_REMOTE_BAD_SERVER" }],
  [
    "snapshot/vectors",
    500,
    "",
    { code: "E_SNAPSHOT_VEC", message: "没能读取主机图库的识别结果（HTTP 500）" },
  ],
])("gives up when %s answers %i %j", async (route, statusCode, body, failure) => {
  const { address } = await serveStandIn({}, (app) =>
    app.addHook(
      "onRequest",
      async ({ url }, reply) => url.includes(route) && reply.code(statusCode).send(body),
    ),
  );

  await expect(request("remote:connect", address)).rejects.toMatchObject(failure);

  expect([storeNames(), modesAnnounced()]).toEqual([["本机"], []]);
});

// `hasMore` alone would keep the pull going for ever. The second total runs ahead of the reader,
// 1000 at offset 0 and 1500 at offset 500, so a limit that follows the latest total would never be
// reached.
it.each<[string, (offset: number) => unknown]>([
  ["the same total", () => 2],
  ["a total that runs ahead", (offset) => offset + 1000],
  ["no total", () => undefined],
])("gives up on a host that always has more vectors, and %s", async (_, totalAt) => {
  const items = Array.from({ length: 500 }, () => ({ imageId: 1, embedding: "" }));
  const { address } = await serveStandIn({}, (app) =>
    app.addHook("onRequest", async ({ url, query }, reply) => {
      const total = totalAt(Number(Object(query).offset));
      return url.includes("vectors") && reply.send({ items, total, hasMore: true });
    }),
  );

  await expect(request("remote:connect", address)).rejects.toThrow("主机发来的比它说的多");
});

it("stops reading a library that never ends", async () => {
  const endless = function* () {
    yield '{"images":{"table":"images","rows":[';
    // A chunk is 10,000 times nine characters, about 90 KB, and the list of rows is never closed.
    // The limit therefore has to work while the text arrives, not once it is complete.
    for (;;) yield '{"id":1},'.repeat(10_000);
  };
  const { address } = await serveStandIn({}, (app) =>
    app.addHook("onRequest", async ({ url }, reply) => {
      return url.includes("snapshot/db") && reply.send(Readable.from(endless()));
    }),
  );

  await expect(request("remote:connect", address)).rejects.toThrow("too large");
});

it("takes the vectors that the host's import adds during the pull", async () => {
  const ids = Array.from({ length: 510 }, (_, index) => index + 1);
  const { address } = await serveStandIn({
    // At offset 0 the host has 501 vectors, at a later one 510. A pull that trusted the first
    // total would miss the last nine.
    exportVectorPage: (offset, limit) =>
      hostLibrary("主机", offset ? ids : ids.slice(0, 501)).exportVectorPage(offset, limit),
  });

  await request("remote:connect", address);

  expect(vectorStore.count()).toBe(510);
});

it("pulls again when the host's library changed meanwhile, three times at most", async () => {
  let generation = 0;
  const { address, deps } = await serveStandIn({
    ...hostLibrary("主机"),
    // Each question gets a new number, so no pull can find the library unchanged from its start to
    // its end.
    getDataGeneration: () => generation++,
  });
  await expect(request("remote:connect", address)).rejects.toMatchObject({ code: "E_SNAPSHOT_UNSTABLE" });
  // One warning for each of the three pulls, and the own library is still in place.
  expect([storeNames(), loggedMessages("WARN").length]).toEqual([["本机"], 3]);

  // The number now stops rising at 8, so two equal answers are possible from there on. One more
  // pull sees a change and gives the fourth warning; the next sees 8 both times and is accepted.
  deps.getDataGeneration = () => Math.min(generation++, 8);
  await request("remote:connect", address);
  expect([storeNames(), loggedMessages("WARN").length]).toEqual([["主机"], 4]);
});

it("copies the host's library again only after a change", async () => {
  const { address, deps } = await serveStandIn(hostLibrary("主机"));
  await request("remote:connect", address);
  // Set after the connect, so that its copy is not counted.
  const exporting = vi.spyOn(deps, "exportDbSnapshot");

  await request("remote:refresh-snapshot");
  expect(exporting).not.toHaveBeenCalled();

  Object.assign(deps, hostLibrary("改动后"));
  await request("remote:refresh-snapshot");
  expect(storeNames()).toEqual(["改动后"]);
});

it("answers all refreshes asked for during a pull with one more, which sees what the first missed", async () => {
  const { address, deps } = await serveStandIn(hostLibrary("主机"));
  await request("remote:connect", address);
  const [pulling, goOn] = [gate(), gate()];
  let pulls = 0;
  // Each export takes the next number into the shop's name, so the name tells which pull was
  // written last.
  deps.exportDbSnapshot = () => {
    pulling.open();
    const { exportDbSnapshot } = hostLibrary(`第 ${++pulls} 次`);
    return goOn.opened.then(() => exportDbSnapshot());
  };
  // It has to differ from the number seen at the connect, or the first refresh would find nothing
  // to pull and the gate would never open.
  let generation = -1;
  deps.getDataGeneration = () => generation;

  // What the first has missed counts as a change once it has ended.
  const first = request("remote:refresh-snapshot").then(() => generation--);
  await pulling.opened;
  // Asked for while the first pull is held, these three have to share one more. Joining the first
  // would not do, because it may have read the library before the change.
  const later = [1, 2, 3].map(() => request("remote:refresh-snapshot"));
  goOn.open();
  await Promise.all([first, ...later]);

  expect(storeNames()).toEqual(["第 2 次"]);
  expect(testShell().events.filter(({ channel }) => channel === "remote:snapshot-refreshed")).toHaveLength(2);
});

it("keeps the copy when a refresh cannot be imported, and goes local when a reconnect cannot", async () => {
  const { address, deps } = await serveStandIn(hostLibrary("主机"));
  await request("remote:connect", address);
  const copy = wholeLibrary();
  // Vector 2 is acceptable and -1 is not, so the import fails with a good item among the bad.
  Object.assign(deps, hostLibrary("坏的", [2, -1]));

  await request("remote:refresh-snapshot");
  // The refresh itself does not reject. The copy is compared as a whole, since a half-imported one
  // would mix two states of the host.
  expect([wholeLibrary(), status().mode]).toEqual([copy, "remote"]);

  expect(await request("remote:reconnect")).toMatchObject({
    mode: "local",
    error: "主机失联，已恢复本机数据：向量写入拒绝：非法 rowid -1",
  });
  expect([storeNames(), getRemoteLibraryRoot()]).toEqual([["本机"], null]);
});

it.each(["health", "snapshot/db"])("connects anew after a night, past a failed %s", async (route) => {
  // Timeouts stay real, because polling and the network need them.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "Date"] });
  onTestFinished(() => void vi.useRealTimers());
  let failuresLeft = 0;
  // The counter falls only on requests to the chosen route, and at zero it lets the connect
  // through. Set to 1 later, it fails just the next such request.
  const { address, deps } = await serveStandIn(hostLibrary("主机"), (app) =>
    app.addHook(
      "onRequest",
      async ({ url }, reply) => url.includes(route) && failuresLeft-- > 0 && reply.code(503).send(),
    ),
  );
  await request("remote:connect", address);
  // No task of the host tells of it any more.
  Object.assign(deps, hostLibrary("第二天"));
  failuresLeft = 1;

  // Moves the clock by eight hours without firing an interval, as when a computer has slept.
  vi.setSystemTime(Date.now() + 8 * 3_600_000);

  // Each poll sets off one more check, so the failed one is followed by another try.
  const storesAfterCheck = () => {
    vi.advanceTimersByTime(15_000);
    return storeNames();
  };
  await expect.poll(storesAfterCheck, { timeout: 10_000 }).toEqual(["第二天"]);
});

it("connects anew when the host has moved its library", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  const { address, deps } = await serveStandIn(hostLibrary("主机"));
  await request("remote:connect", address);
  // The clock is not moved by hours here: the changed library root alone has to bring about the
  // new connection.
  Object.assign(deps, hostLibrary("搬家后"), { getLibraryRoot: () => "/host/new" });

  vi.advanceTimersByTime(15_000);

  await expect.poll(getRemoteLibraryRoot).toBe("/host/new");
  // The second "remote" follows the first directly; the windows are never told of a lost host in
  // between.
  expect([storeNames(), modesAnnounced()]).toEqual([["搬家后"], ["remote", "remote"]]);
});

it("counts the host as lost after three failed checks, and reconnects when it answers again", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());
  const { address, deps } = await serveStandIn(hostLibrary("主机"));
  await request("remote:connect", address);
  // The window's `send` is watched before the clock moves, so the announcement cannot be missed.
  // If the checks led to no change of mode, this would wait in vain.
  const modeAfterChecks = async (count: number) => {
    const announced = gate();
    vi.spyOn(testShell().openedWindows[0]!, "send").mockImplementationOnce(announced.open);
    vi.advanceTimersByTime(count * 15_000);
    await announced.opened;
    return status().mode;
  };

  // Without a token the host answers 503, although it can still be reached.
  deps.getToken = () => null;
  expect(await modeAfterChecks(3)).toBe("disconnected");
  await request("remote:reconnect");
  // Unlike a library that cannot be imported, a host that does not answer properly leaves the
  // partner disconnected, with the last copy still in the tables. The single warning shows that
  // repeated failures do not fill the log.
  expect(await request("remote:reconnect")).toMatchObject({
    mode: "disconnected",
    error: "没能读取主机的图库记录（HTTP 503）",
  });
  expect([storeNames(), loggedMessages("WARN").length]).toEqual([["主机"], 1]);

  Object.assign(deps, hostLibrary("回来了"), { getToken: () => "secret" });
  // Losing the host took three checks, but one good answer is enough to return, and it clears the
  // error.
  expect(await modeAfterChecks(1)).toBe("remote");
  expect([storeNames(), status().error]).toEqual([["回来了"], null]);
});
