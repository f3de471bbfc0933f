/*
 * Puts a built application on the network and reports where partners can reach it, with one field
 * telling both whether it runs and on which port.
 */
import type { AddressInfo } from "node:net";
import type { LanServerStatus } from "@shared/api";
import { errorMessage } from "@shared/errors";
import type { FastifyInstance } from "fastify";
import { lanAddresses } from "./addresses";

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

  /** The likeliest first. Worked out on every read, because a laptop changes networks. */
  get lanUrls(): string[] {
    if (!this.running) return [];
    const addresses = lanAddresses();
    // With no network at all, the loopback address keeps a running host's list from being empty.
    return (addresses.length > 0 ? addresses : ["127.0.0.1"]).map(
      (address) => `http://${address}:${this.port}`,
    );
  }

  async start(app: FastifyInstance, { port }: { port: number }): Promise<void> {
    if (this.running) return;
    await app.listen({ host: "0.0.0.0", port });
    // The port is read back from the socket, because a requested port of 0 lets the system choose
    // one.
    this.listening = { app, port: (app.server.address() as AddressInfo).port };
    this.log(`[lan-server] 已启动: ${this.lanUrls[0]}`);
  }

  async stop(): Promise<void> {
    const app = this.listening?.app;
    if (!app) return;
    // Cleared before the wait, so that a second stop returns at once and the host counts as
    // stopped even if closing fails.
    this.listening = undefined;
    try {
      await app.close();
      this.log("[lan-server] 已停止");
    } catch (error) {
      this.log(`[lan-server] 停止异常: ${errorMessage(error)}`);
    }
  }

  status(enabled: boolean, error: string | null = null): Omit<LanServerStatus, "token"> {
    const [lanUrl = null, ...otherLanUrls] = this.lanUrls;
    return { enabled, running: this.running, port: this.port, lanUrl, otherLanUrls, error };
  }
}
