/*
 * Runs a real `PageServer` and checks whom it lets in, what each path leads to and which port it
 * takes. `startServer` puts a private file beside the page folder and returns headers that the
 * server accepts; the tests send them as they are or with one of them spoilt. The file handler
 * echoes the address it was given, so the body shows how a path was translated.
 */
import { once } from "node:events";
import { mkdirSync, writeFileSync } from "node:fs";
import { get, type IncomingMessage } from "node:http";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { afterTest } from "@kit/cleanup";
import { tempDir } from "@kit/temp";
import { expect, it } from "vitest";
import { WebSocket } from "ws";
import { BridgeRouter } from "./bridge-router";
import { PageServer } from "./page-server";
import { builtPages } from "./page-source";

async function startServer(port?: number) {
  const folder = tempDir();
  mkdirSync(join(folder, "pages"));
  writeFileSync(join(folder, "pages", "index.html"), "the page");
  writeFileSync(join(folder, "private.txt"), "private");
  const router = new BridgeRouter();
  router.handleFileScheme(async ({ url }) => new Response(url));

  // Without a `port` the default 0 applies, and the system picks a free one.
  const server = await PageServer.start(router, builtPages(join(folder, "pages")), port);
  afterTest(() => server.close());
  const { origin, cookie } = server.access;
  // The cookie in front checks that the secret is found among others.
  return { server, origin, own: { cookie: `other=1; ${cookie.name}=${cookie.value}`, origin } };
}

/**
 * `fetch` would resolve `/../` before sending; `get` sends the path as it is written.
 */
async function ask({ port }: PageServer, path: string, headers: Record<string, string>) {
  const [response] = (await once(get({ host: "127.0.0.1", port, path, headers }), "response")) as [
    IncomingMessage,
  ];
  return { status: response.statusCode, body: await text(response) };
}

it.each([
  ["no cookie", { cookie: "" }],
  ["a wrong secret", { cookie: `gravomi=${"0".repeat(64)}` }],
  ["a foreign origin", { origin: "http://127.0.0.1:1" }],
  ["a foreign host", { host: "attacker.example" }],
])("refuses pages, files and the socket to a request with %s", async (_, change) => {
  const { server, own } = await startServer();
  // The later spread wins, so a case replaces one header and keeps the other valid ones.
  const headers = { ...own, ...change };

  expect(await ask(server, "/", headers)).toEqual({ status: 403, body: "Forbidden" });
  expect(await ask(server, "/file/a.png", headers)).toEqual({ status: 403, body: "Forbidden" });
  const [error] = await once(new WebSocket(`ws://127.0.0.1:${server.port}/bridge`, { headers }), "error");
  expect(error.message).toContain("403");
});

// `new URL` in the server turns `/../` and `/%2e%2e/` into `/private.txt`, which the page folder
// lacks. It leaves `..%2f` alone, so that case puts the page source itself to the test.
it.each([
  ["/", 200, "the page"],
  ["/../private.txt", 404, "Not Found"],
  ["/%2e%2e/private.txt", 404, "Not Found"],
  ["/..%2fprivate.txt", 404, "Not Found"],
  ["/file/D%3A/a%23b.png?v=1", 200, "gravomi-file:///D%3A/a%23b.png?v=1"],
  ["/file//nas/share/a.png", 200, "gravomi-file:////nas/share/a.png"],
])("answers its own page's request for %s", async (path, status, body) => {
  const { server, own } = await startServer();

  expect(await ask(server, path, own)).toEqual({ status, body });
});

it("takes the wanted port when it is free, and another one when it is not", async () => {
  const { server: first } = await startServer();
  const { port } = first;

  // The first server still holds the port, so the second falls back to a free one.
  expect((await startServer(port)).server.port).not.toBe(port);
  // Listening stops at once, so the port can be taken again without a wait.
  first.close();
  expect((await startServer(port)).server.port).toBe(port);
});
