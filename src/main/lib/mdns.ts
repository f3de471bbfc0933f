import { createSocket, type Socket } from "node:dgram";
import { LAN_MDNS_TYPE } from "@shared/api";
import type { Bonjour } from "bonjour-service";

/** The library takes the name alone, and makes "_gravomi._tcp" of it. */
export const MDNS_SERVICE_NAME = LAN_MDNS_TYPE.replace(/^_|\._tcp$/g, "");

/** No larger one is allowed on the wire. */
const MAX_PACKET_BYTES = 9000;
/** The library compares each record with each other one, in seconds for a few thousand. */
const MAX_RECORDS = 100;
const BUDGET_MS_PER_SECOND = 50;

/** Opens a multicast socket, which lasts until `destroy`. Its failures come later, through `onError`. */
export async function openMdns(onError: (error: unknown) => void): Promise<Bonjour> {
  const { Bonjour } = await import("bonjour-service");
  const socket = createSocket({ type: "udp4", reuseAddr: true });
  const mdns = new Bonjour({ socket } as object, onError);
  // The library does not listen to its own errors, so a port that is refused would be an uncaught one.
  Reflect.get(mdns, "server").mdns.on("error", onError);
  limitIncoming(socket);
  return mdns;
}

/** Anybody on the network may send packets, as large and as many as they like. */
export function limitIncoming(socket: Pick<Socket, "listeners" | "removeAllListeners" | "on">): void {
  const readers = socket.listeners("message");
  socket.removeAllListeners("message");

  let secondBeganAt = 0;
  let spentMs = 0;
  socket.on("message", (packet, sender) => {
    const startedAt = performance.now();
    if (startedAt - secondBeganAt > 1000) [secondBeganAt, spentMs] = [startedAt, 0];
    if (spentMs > BUDGET_MS_PER_SECOND || !isOrdinary(packet)) return;
    for (const read of readers) read.call(socket, packet, sender);
    spentMs += performance.now() - startedAt;
  });
}

function isOrdinary(packet: Buffer): boolean {
  if (packet.length < 12 || packet.length > MAX_PACKET_BYTES) return false;
  // The header counts the questions, the answers and two more kinds of records.
  const records = [4, 6, 8, 10].reduce((sum, at) => sum + packet.readUInt16BE(at), 0);
  return records <= MAX_RECORDS;
}
