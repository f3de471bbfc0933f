import { spawn } from "node:child_process";
import { EventEmitter } from "node:events";
import type { Readable, Writable } from "node:stream";
import type { PageSession } from "../prepare-page";

interface Incoming {
  id?: number;
  result?: unknown;
  error?: { message: string };
  method?: string;
  params?: unknown;
  sessionId?: string;
}

interface PendingCall {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

export class BrowserGoneError extends Error {
  constructor() {
    super("浏览器已退出");
  }
}

/** All that a browser under the policy `RemoteDebuggingAllowed=false` says; it then runs on without the pipe. */
const REFUSAL = "remote debugging is disallowed";

/** Starts a browser and speaks the DevTools protocol with it through a pipe: JSON texts, each ended by NUL. */
export class DevTools {
  readonly exited: Promise<void>;
  /** Completes only when the browser says that it will not speak the protocol. */
  readonly refused: Promise<void>;

  private readonly events = new EventEmitter();
  private readonly pending = new Map<number, PendingCall>();
  private readonly toBrowser: Writable;
  private readonly killBrowser: () => void;
  private lastId = 0;
  private hasExited = false;

  constructor(executable: string, args: string[]) {
    const browser = spawn(executable, ["--remote-debugging-pipe", ...args], {
      stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
      // Ctrl+C in the terminal is for the main process alone. The browser ends when the pipe closes.
      detached: process.platform !== "win32",
    });
    this.killBrowser = () => browser.kill("SIGKILL");
    this.exited = new Promise<void>((resolve) => {
      browser.on("error", () => resolve()).on("exit", () => resolve());
    }).then(() => this.failPending());
    this.refused = new Promise((resolve) => {
      browser.stderr
        ?.on("error", () => {})
        .on("data", (chunk: Buffer) => chunk.includes(REFUSAL) && resolve());
    });

    // Either pipe fails only when the browser is gone, which `exited` reports.
    this.toBrowser = (browser.stdio[3] as Writable).on("error", () => {});
    this.read((browser.stdio[4] as Readable).on("error", () => {}));
  }

  send<Result = unknown>(method: string, params?: object, sessionId?: string): Promise<Result> {
    return new Promise((resolve, reject) => {
      const id = ++this.lastId;
      this.pending.set(id, { resolve, reject });
      if (this.hasExited) this.failPending();
      else this.toBrowser.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  on<Params>(event: string, listener: (params: Params) => void, sessionId = ""): void {
    this.events.on(sessionId + event, listener);
  }

  session(sessionId: string): PageSession {
    return {
      send: (method, params) => this.send(method, params, sessionId),
      on: (event, listener) => this.on(event, listener, sessionId),
    };
  }

  /** Lets the browser save its profile, which holds the pages' local storage, but not take for ever. */
  async close(): Promise<void> {
    const timer = setTimeout(this.killBrowser, 5000);
    // The browser may be gone before it answers.
    this.send("Browser.close").catch(() => {});
    await this.exited;
    clearTimeout(timer);
  }

  /** For a browser that does not listen, and so can't be asked to close. */
  kill(): Promise<void> {
    this.killBrowser();
    return this.exited;
  }

  private read(fromBrowser: Readable): void {
    let unfinished = "";
    fromBrowser.setEncoding("utf8").on("data", (chunk: string) => {
      const texts = chunk.split("\0");
      texts[0] = unfinished + texts[0];
      unfinished = texts.pop() ?? "";
      for (const text of texts) this.receive(JSON.parse(text));
    });
  }

  private receive({ id, result, error, method, params, sessionId = "" }: Incoming): void {
    if (id === undefined) {
      this.events.emit(sessionId + method, params);
      return;
    }
    const call = this.pending.get(id);
    this.pending.delete(id);
    if (error) call?.reject(new Error(error.message));
    else call?.resolve(result);
  }

  private failPending(): void {
    this.hasExited = true;
    for (const call of this.pending.values()) call.reject(new BrowserGoneError());
    this.pending.clear();
  }
}
