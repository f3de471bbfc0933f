import { MDNS_SERVICE_NAME, openMdns } from "@main/lib/mdns";
import { logInfo, logWarn } from "@main/services/logger";
import { LAN_MDNS_TYPE } from "@shared/api";
import { errorMessage } from "@shared/errors";
import { shell } from "@shell/index";
import type { Bonjour } from "bonjour-service";

const PROBE_POLL_MS = 250;

let announcer: Bonjour | undefined;

/** Never fails: partners can still connect by address. */
export async function announce(port: number): Promise<void> {
  withdrawAnnouncement();
  try {
    announcer = await openMdns(warn);
    publish(announcer, port, 1);
    logInfo("MAIN", `[lan-server] mDNS 广播中: ${LAN_MDNS_TYPE} port ${port}`);
  } catch (error) {
    warn(error);
    withdrawAnnouncement();
  }
}

export function withdrawAnnouncement(): void {
  try {
    announcer?.destroy();
  } catch {
    // Its socket never opened.
  }
  announcer = undefined;
}

/** All hosts begin with the same name, so the second on a network becomes "… (2)". */
function publish(mdns: Bonjour, port: number, number: number): void {
  const name = `Gravomi @ ${shell.info.name}${number > 1 ? ` (${number})` : ""}`;
  const service = mdns.publish({ name, type: MDNS_SERVICE_NAME, port });

  // When the name is taken the library gives up without an event.
  const probing = setInterval(() => {
    if (announcer === mdns && service.activated && !service.published) return;
    clearInterval(probing);
    if (announcer === mdns && !service.activated) publish(mdns, port, number + 1);
  }, PROBE_POLL_MS).unref();
}

function warn(error: unknown): void {
  logWarn("MAIN", `[lan-server] mDNS 广播失败（不影响服务）: ${errorMessage(error)}`);
}
