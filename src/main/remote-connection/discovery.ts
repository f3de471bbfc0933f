import { setTimeout as sleep } from "node:timers/promises";
import { MDNS_SERVICE_NAME, openMdns } from "@main/lib/mdns";
import { servedPort } from "@main/server-host";
import { logWarn } from "@main/services/logger";
import { isOwnAddress } from "@server/index";
import type { DiscoveredServer } from "@shared/api";
import { errorMessage } from "@shared/errors";
import { askHost, isSuccess } from "./host-client";

const BROWSE_MS = 5000;
const PING_LIMIT_MS = 2000;
/** Anybody on the network can announce hosts, and each is asked whether it answers. */
const MAX_HOSTS = 50;

/** The hosts that answer within a few seconds, this machine left out. Never fails. */
export async function scanServers(): Promise<DiscoveredServer[]> {
  const warn = (error: unknown) => logWarn("MAIN", `[remote] mDNS 扫描失败: ${errorMessage(error)}`);
  const mdns = await openMdns(warn).catch(warn);
  if (!mdns) return [];

  const found: Promise<DiscoveredServer>[] = [];
  mdns.find({ type: MDNS_SERVICE_NAME }, ({ name, port, host, addresses = [] }) => {
    const ipv4 = addresses.filter((address) => !address.includes(":"));
    // The adapters of virtual machines have the same address on many computers.
    const elsewhere = ipv4.filter((address) => port !== servedPort() || !isOwnAddress(address));
    const isThisMachine = ipv4.length > 0 && elsewhere.length === 0;
    if (found.length >= MAX_HOSTS || isThisMachine) return;
    const baseUrls = (ipv4.length > 0 ? elsewhere : [host]).map((address) => `http://${address}:${port}`);
    found.push(reachable(baseUrls).then((baseUrl) => ({ name, port, baseUrl })));
  });
  await sleep(BROWSE_MS);
  mdns.destroy();

  const byAddress = new Map((await Promise.all(found)).map((server) => [server.baseUrl, server]));
  return [...byAddress.values()];
}

/** A host with several networks announces all its addresses, and this machine may share one with it. */
async function reachable(baseUrls: string[]): Promise<string> {
  const pings = baseUrls.map(async (baseUrl) => {
    const response = await askHost({ baseUrl, token: "" }, "/api/ping", { idleLimitMs: PING_LIMIT_MS });
    if (!isSuccess(response.destroy())) throw new Error("不是 Gravomi 服务");
    return baseUrl;
  });
  return Promise.any(pings).catch(() => baseUrls[0] ?? "");
}
