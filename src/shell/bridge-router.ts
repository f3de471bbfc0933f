/*
 * Two maps keyed by channel name keep requests, which are answered with a promise, apart from
 * messages, which get no reply, while a single function serves file fetches. Registration has to
 * come before the first call: an unknown request channel rejects, an unknown message channel is
 * dropped silently, and a file fetch gets a 404.
 */
import type { Bridge } from "./desktop-shell";

/** Holds what the main process registered, and hands it what arrives from a page. */
export class BridgeRouter implements Bridge {
  private readonly handlers = new Map<string, (...args: unknown[]) => Promise<unknown>>();
  private readonly listeners = new Map<string, (payload: unknown) => void>();
  private fileHandler = async (_request: Request) => new Response("Not Found", { status: 404 });

  handle(channel: string, handler: (...args: unknown[]) => Promise<unknown>): void {
    if (this.handlers.has(channel)) throw new Error(`通道重复注册: ${channel}`);
    this.handlers.set(channel, handler);
  }

  onMessage(channel: string, listener: (payload: unknown) => void): void {
    // A second listener on the same channel replaces the first, unlike `handle`, which throws.
    this.listeners.set(channel, listener);
  }

  handleFileScheme(handler: (request: Request) => Promise<Response>): void {
    this.fileHandler = handler;
  }

  handledChannels(): string[] {
    return [...this.handlers.keys()];
  }

  async request(channel: string, args: unknown[]): Promise<unknown> {
    const handler = this.handlers.get(channel);
    if (!handler) throw new Error(`通道未注册: ${channel}`);
    return handler(...args);
  }

  deliver(channel: string, payload: unknown): void {
    this.listeners.get(channel)?.(payload);
  }

  fetchFile(url: string): Promise<Response> {
    return this.fileHandler(new Request(url));
  }
}
