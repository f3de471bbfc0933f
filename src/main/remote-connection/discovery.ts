import { setTimeout as sleep } from "node:timers/promises";
import { MDNS_SERVICE_NAME, openMdns } from "@main/lib/mdns";
import { logWarn } from "@main/services/logger";
import type { DiscoveredServer } from "@shared/api";
import { errorMessage } from "@shared/errors";

const BROWSE_MS = 5000;

/** The hosts that answer within a few seconds, one for each address. Never fails. */
export async function scanServers(): Promise<DiscoveredServer[]> {
  const warn = (error: unknown) => logWarn("MAIN", `[remote] mDNS 扫描失败: ${errorMessage(error)}`);
  const mdns = await openMdns(warn).catch(warn);
  if (!mdns) return [];

  const byAddress = new Map<string, DiscoveredServer>();
  mdns.find({ type: MDNS_SERVICE_NAME }, ({ name, port, host, addresses }) => {
    const address = addresses?.find((candidate) => !candidate.includes(":")) ?? host;
    if (!address || byAddress.has(address)) return;
    byAddress.set(address, { name, port, baseUrl: `http://${address}:${port}` });
  });
  await sleep(BROWSE_MS);
  mdns.destroy();
  return [...byAddress.values()];
}
