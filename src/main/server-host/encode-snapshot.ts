import { stringifyInPieces } from "@main/lib/json-stream";
import { buildDbSnapshot, type SnapshotRows } from "@shared/api";

/** As bytes, because the garbage collector holds the thread while it moves a large library's rows or texts. */
export async function encodeSnapshot(tables: SnapshotRows): Promise<Buffer[]> {
  const pieces: Buffer[] = [];
  for await (const piece of stringifyInPieces(buildDbSnapshot(tables))) pieces.push(Buffer.from(piece));
  return pieces;
}
