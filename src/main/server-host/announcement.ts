import { randomBytes } from "node:crypto";
import { hostname } from "node:os";
import { MDNS_SERVICE_NAME, openMdns } from "@main/lib/mdns";
import { logInfo, logWarn } from "@main/services/logger";
import { LAN_MDNS_TYPE } from "@shared/api";
import { errorMessage } from "@shared/errors";
import { shell } from "@shell/index";
import type { Bonjour } from "bonjour-service";

const PROBE_POLL_MS = 250;
const MAX_NUMBER = 5;
const SIGN_OFF_LIMIT_MS = 500;

let announcer: Bonjour | undefined;

/** Never fails: partners can still connect by address. */
export async function announce(port: number): Promise<void> {
  await withdrawAnnouncement();
  try {
    announcer = await openMdns(warn);
    publish(announcer, port, 1);
    logInfo("MAIN", `[lan-server] mDNS 广播中: ${LAN_MDNS_TYPE} port ${port}`);
  } catch (error) {
    warn(error);
    await withdrawAnnouncement();
  }
}

/** Signs off first, or the partners' lists would keep this host for hours. */
export async function withdrawAnnouncement(): Promise<void> {
  const mdns = announcer;
  announcer = undefined;
  if (!mdns) return;
  try {
    await new Promise<void>((resolve) => {
      setTimeout(resolve, SIGN_OFF_LIMIT_MS).unref();
      mdns.unpublishAll(resolve);
    });
    mdns.destroy();
  } catch {
    // Its socket never opened.
  }
}

/** All hosts begin with the same name, so the second on a network becomes "… (2)". */
function publish(mdns: Bonjour, port: number, number: number): void {
  // Somebody may claim every name that is tried. The last is told to nobody before it is taken.
  const isLast = number > MAX_NUMBER;
  const suffix = isLast ? randomBytes(3).toString("hex") : number;
  const service = mdns.publish({
    name: `Gravomi @ ${shell.info.name}${number > 1 ? ` (${suffix})` : ""}`,
    type: MDNS_SERVICE_NAME,
    port,
    host: `${hostname().split(".")[0]}.local`,
    probe: !isLast,
  });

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
