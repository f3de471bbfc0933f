/*
 * Runs the local HTTP server through which the browser reaches the application. A plain request
 * goes through `answer` to `respondTo`, which picks the start redirect, a refusal, a library file
 * from the router or a page from the page source. An upgrade becomes a bridge socket: what the
 * page sends goes to the router, and `send` pushes messages the other way. Pages, files and the
 * socket share one access check, against a secret that is made with the server.
 */
import { randomBytes, timingSafeEqual } from "node:crypto";
import { once } from "node:events";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import type { Duplex } from "node:stream";
import { pipeline } from "node:stream/promises";
import { errorMessage } from "@shared/errors";
import { type WebSocket, WebSocketServer } from "ws";
import type { BridgeRouter } from "./bridge-router";
import type { PageSource } from "./page-source";
import { FILE_ROUTE, type MainMessage, type PageMessage, SOCKET_ROUTE } from "./protocol";

/** What a browser needs to be let in. */
export interface PageAccess {
  origin: string;
  cookie: { name: string; value: string };
}

const START_ROUTE = "/start";
const COOKIE_NAME = "gravomi";
/**
 * 256 MiB; `ws` closes a connection that sends a longer message.
 */
const MAX_MESSAGE_BYTES = 256 * 1024 * 1024;
/** Other programs may open some too, and each costs a file handle. */
const MAX_CONNECTIONS = 300;

/** Everything but popups and plug-ins. */
const PAGE_POLICY = "sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads";
/** A file of the library shares the page's origin, so it must never run as a page. */
const FILE_POLICY = "sandbox; default-src 'none'";

/**
 * Serves the pages, the library's pictures and the bridge's socket on 127.0.0.1. Any program and any web
 * page on this machine can reach that port, so each request must bring this start's secret cookie.
 */
export class PageServer {
  /**
   * 32 random bytes, so 64 hexadecimal digits.
   */
  private readonly secret = randomBytes(32).toString("hex");
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_MESSAGE_BYTES });
  /**
   * Already resolved, so the start address answers at once unless `holdStartUntil` has been
   * called.
   */
  private pagePrepared: Promise<unknown> = Promise.resolve();

  /** Takes any free port when `port` is 0 or in use. */
  static async start(router: BridgeRouter, pages: PageSource, port = 0): Promise<PageServer> {
    // A failed first attempt, such as a port in use, is followed by one on port 0, where the
    // system chooses.
    const http = await listen(port).catch(() => listen(0));
    return new PageServer(http, router, pages);
  }

  private constructor(
    private readonly http: Server,
    private readonly router: BridgeRouter,
    private readonly pages: PageSource,
  ) {
    // An error may come after the headers have gone out, when no error page can be sent, so the
    // connection is dropped.
    http.on("request", (request, response) => this.answer(request, response).catch(() => response.destroy()));
    http.on("upgrade", (request, socket, head) => this.upgrade(request, socket, head));
  }

  get port(): number {
    // The address is null once the server is closed, so the port, and the origin built from it,
    // can be read only while it listens.
    return (this.http.address() as AddressInfo).port;
  }

  get access(): PageAccess {
    return { origin: this.origin, cookie: { name: COOKIE_NAME, value: this.secret } };
  }

  /** An address without a secret, fit for a command line. It leads on to the page when that is prepared. */
  get startUrl(): string {
    return this.origin + START_ROUTE;
  }

  /**
   * Call it before the browser asks for the start address: a request waits for the promise that is
   * set when it arrives. If that promise rejects, the request's connection is dropped.
   */
  holdStartUntil(pagePrepared: Promise<unknown>): void {
    this.pagePrepared = pagePrepared;
  }

  /**
   * Without a connected page the message is lost; nothing is kept for later.
   */
  send(message: MainMessage): void {
    const text = JSON.stringify(message);
    for (const socket of this.sockets.clients) socket.send(text);
  }

  close(): void {
    // `closeAllConnections` leaves upgraded sockets alone, so they are ended separately.
    for (const socket of this.sockets.clients) socket.terminate();
    this.http.close().closeAllConnections();
  }

  private get host(): string {
    return `127.0.0.1:${this.port}`;
  }

  private get origin(): string {
    return `http://${this.host}`;
  }

  private async answer(request: IncomingMessage, out: ServerResponse): Promise<void> {
    const response = await this.respondTo(request);
    // The fixed headers come last and so replace any of the same name from a handler or page
    // source.
    out.writeHead(response.status, {
      ...Object.fromEntries(response.headers),
      "content-security-policy": isFileRequest(request) ? FILE_POLICY : PAGE_POLICY,
      "x-content-type-options": "nosniff",
    });
    // A response without a body is sent as an empty one.
    await pipeline(response.body ?? [], out);
  }

  private async respondTo(request: IncomingMessage): Promise<Response> {
    const { url = "/" } = request;
    // This comes before the cookie check, because the start address is opened without the secret.
    // It gives away only a redirect to `/`, which does need the cookie.
    if (url === START_ROUTE && this.isFromOwnOrigin(request)) {
      await this.pagePrepared;
      return Response.redirect(`${this.origin}/`, 302);
    }
    if (!this.isAllowed(request)) return new Response("Forbidden", { status: 403 });
    if (isFileRequest(request))
      return this.router.fetchFile(`gravomi-file://${url.slice(FILE_ROUTE.length)}`);
    return this.pages(new URL(url, this.origin), request.headers.accept);
  }

  private upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    socket.on("error", () => socket.destroy());
    if (request.url !== SOCKET_ROUTE || !this.isAllowed(request)) {
      // An upgrade comes with a bare socket and no response object, so the refusal is written out
      // by hand.
      socket.end("HTTP/1.1 403 Forbidden\r\n\r\n");
      return;
    }
    this.sockets.handleUpgrade(request, socket, head, (page) => {
      page.on("error", () => page.terminate());
      page.on("message", (data) => this.receive(page, JSON.parse(String(data))));
    });
  }

  /**
   * Requests aren't queued: a slow one doesn't hold up the next, and the page matches answers by
   * `id`, not by order.
   */
  private async receive(page: WebSocket, message: PageMessage): Promise<void> {
    if (message.kind === "message") return this.router.deliver(message.channel, message.payload);

    const { id } = message;
    const reply = (answer: MainMessage) => page.send(JSON.stringify(answer));
    try {
      // Encoding happens inside the `try` too, so a value that JSON can't hold reaches the page as
      // a failure instead of leaving it waiting.
      reply({ kind: "reply", id, value: await this.router.request(message.channel, message.args) });
    } catch (error) {
      reply({ kind: "failure", id, message: errorMessage(error) });
    }
  }

  private isAllowed(request: IncomingMessage): boolean {
    const expected = Buffer.from(`${COOKIE_NAME}=${this.secret}`);
    const cookies = (request.headers.cookie ?? "").split("; ").map((cookie) => Buffer.from(cookie));
    // `timingSafeEqual` throws for buffers of different lengths, so the length is compared first.
    const hasSecret = cookies.some(
      (cookie) => cookie.length === expected.length && timingSafeEqual(cookie, expected),
    );
    return hasSecret && this.isFromOwnOrigin(request);
  }

  private isFromOwnOrigin({ headers }: IncomingMessage): boolean {
    return headers.host === this.host && (headers.origin ?? this.origin) === this.origin;
  }
}

async function listen(port: number): Promise<Server> {
  const server = createServer();
  server.maxConnections = MAX_CONNECTIONS;
  server.listen(port, "127.0.0.1");
  // `once` rejects when the server emits "error" first; `start` relies on that to try another
  // port.
  await once(server, "listening");
  return server;
}

/**
 * The slash keeps a path such as `/files` from counting as a file request.
 */
function isFileRequest(request: IncomingMessage): boolean {
  return request.url?.startsWith(`${FILE_ROUTE}/`) ?? false;
}
