import type { AddressInfo } from "node:net";
import { networkInterfaces } from "node:os";
import type { LanServerStatus } from "@shared/api";
import { errorMessage } from "@shared/errors";
import type { FastifyInstance } from "fastify";

/** Makes an application listen on the local network, and stops it. A stopped one is not started again. */
export class LanServerHost {
  private listening: { app: FastifyInstance; port: number } | undefined;

  constructor(private readonly log: (line: string) => void = console.log) {}

  get running(): boolean {
    return this.listening !== undefined;
  }

  get port(): number | null {
    return this.listening?.port ?? null;
  }

  /** Worked out on every read, because a laptop changes networks. */
  get lanUrl(): string | null {
    return this.running ? `http://${resolveLanIpv4() ?? "127.0.0.1"}:${this.port}` : null;
  }

  async start(app: FastifyInstance, { port }: { port: number }): Promise<void> {
    if (this.running) return;
    await app.listen({ host: "0.0.0.0", port });
    this.listening = { app, port: (app.server.address() as AddressInfo).port };
    this.log(`[lan-server] 已启动: ${this.lanUrl}`);
  }

  async stop(): Promise<void> {
    const app = this.listening?.app;
    if (!app) return;
    this.listening = undefined;
    try {
      await app.close();
      this.log("[lan-server] 已停止");
    } catch (error) {
      this.log(`[lan-server] 停止异常: ${errorMessage(error)}`);
    }
  }

  status(enabled: boolean, error: string | null = null): Omit<LanServerStatus, "token"> {
    return { enabled, running: this.running, port: this.port, lanUrl: this.lanUrl, error };
  }
}

function resolveLanIpv4(): string | null {
  try {
    const addresses = Object.values(networkInterfaces()).flat();
    return addresses.find((entry) => entry?.family === "IPv4" && !entry.internal)?.address ?? null;
  } catch {
    // Some systems refuse the list to a program without the right to use the local network.
    return null;
  }
}
