/*
 * Carries requests, one-way messages and events between the page and the main process over one
 * WebSocket. A request gets a number and waits in a map until the reply with that number settles
 * its promise; events go to the subscribers of their channel. Text produced while the socket is
 * not open is queued and sent in order on opening. When the socket closes, waiting requests are
 * rejected and a new connection is tried.
 */
import { type MainMessage, type PageMessage, SOCKET_ROUTE } from "@shell/protocol";

const RECONNECT_MS = 500;

interface PendingRequest {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

/** The page's end of the socket to the main process. */
export class Connection {
  private socket = this.connect();
  private readonly unsent: string[] = [];
  private readonly pending = new Map<number, PendingRequest>();
  private readonly events = new EventTarget();
  private lastId = 0;

  constructor(private readonly onClosing: (notice: string) => void) {}

  request<Reply>(channel: string, args: unknown[]): Promise<Reply> {
    return new Promise((resolve, reject) => {
      const id = ++this.lastId;
      // JSON would turn an argument that was left out into null.
      const given = args.slice(0, args.findLastIndex((arg) => arg !== undefined) + 1);
      // Sent before it is registered: if JSON.stringify throws, the promise rejects and no entry
      // stays behind in the map.
      this.send({ kind: "request", id, channel, args: given });
      this.pending.set(id, { resolve, reject });
    });
  }

  post(channel: string, payload: unknown): void {
    this.send({ kind: "message", channel, payload });
  }

  subscribe<Payload>(channel: string, callback: (payload: Payload) => void): () => void {
    const listener = (event: Event) => callback((event as CustomEvent<Payload>).detail);
    this.events.addEventListener(channel, listener);
    return () => this.events.removeEventListener(channel, listener);
  }

  private send(message: PageMessage): void {
    const text = JSON.stringify(message);
    if (this.socket.readyState === WebSocket.OPEN) this.socket.send(text);
    else this.unsent.push(text);
  }

  private connect(): WebSocket {
    const socket = new WebSocket(`ws://${location.host}${SOCKET_ROUTE}`);
    socket.onopen = () => {
      for (const text of this.unsent.splice(0)) socket.send(text);
    };
    socket.onmessage = ({ data }) => this.receive(JSON.parse(data));
    // The browser drops its connections when the computer goes to sleep.
    socket.onclose = () => {
      // A failed attempt ends here too, so the page retries until one succeeds. Until the new
      // socket opens, send finds no open one and queues.
      this.failPending();
      setTimeout(() => {
        this.socket = this.connect();
      }, RECONNECT_MS);
    };
    return socket;
  }

  private receive(message: MainMessage): void {
    if (message.kind === "event") {
      this.events.dispatchEvent(new CustomEvent(message.channel, { detail: message.payload }));
    } else if (message.kind === "closing") {
      this.onClosing(message.notice);
    } else {
      const request = this.pending.get(message.id);
      // Removed before settling; a number no longer in the map is ignored.
      this.pending.delete(message.id);
      if (message.kind === "reply") request?.resolve(message.value);
      else request?.reject(new Error(message.message));
    }
  }

  /** A request that is reported as failed must not be sent after all. */
  private failPending(): void {
    this.unsent.length = 0;
    for (const request of this.pending.values())
      request.reject(new Error("与主程序的连接已中断，请稍后重试"));
    this.pending.clear();
  }
}
