import type { EventEmitter } from "node:events";
import { LAN_MDNS_TYPE } from "@shared/api";
import type { Bonjour } from "bonjour-service";

/** The library takes the name alone, and makes "_gravomi._tcp" of it. */
export const MDNS_SERVICE_NAME = LAN_MDNS_TYPE.replace(/^_|\._tcp$/g, "");

/** Opens a multicast socket, which lasts until `destroy`. Its failures come later, through `onError`. */
export async function openMdns(onError: (error: unknown) => void): Promise<Bonjour> {
  const { Bonjour } = await import("bonjour-service");
  const mdns = new Bonjour({}, onError);
  // The library does not listen to its own socket, so a port that is refused would be an uncaught error.
  const socket: EventEmitter = Reflect.get(mdns, "server").mdns;
  socket.on("error", onError);
  return mdns;
}
