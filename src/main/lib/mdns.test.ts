/*
 * Feeds made-up packets through `limitIncoming` on a plain emitter and counts how many reach the
 * listener that was attached before it.
 */
import { EventEmitter } from "node:events";
import { expect, it, vi } from "vitest";
import { limitIncoming } from "./mdns";

function packet(records: number, length = 1000): Buffer {
  const bytes = Buffer.alloc(length);
  if (length > 12) bytes.writeUInt16BE(records, 6);
  return bytes;
}

it("hands on ordinary packets only, and few that take long", () => {
  const socket = new EventEmitter();
  const read = vi.fn();
  socket.on("message", read);
  limitIncoming(socket as never);

  for (const each of [packet(10), packet(10, 9001), packet(3000, 9000), packet(0, 5)]) {
    socket.emit("message", each, {});
  }
  expect(read).toHaveBeenCalledTimes(1);

  const busyUntil = (end: number) => {
    while (performance.now() < end);
  };
  // One read of 60 ms overspends the budget of 50, so the other four packets are dropped: one call
  // from above plus one here.
  read.mockImplementation(() => busyUntil(performance.now() + 60));
  for (let count = 0; count < 5; count++) socket.emit("message", packet(10), {});
  expect(read).toHaveBeenCalledTimes(2);
});
