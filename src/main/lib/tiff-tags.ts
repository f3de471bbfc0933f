// Reads single numbers out of a TIFF's first directory, which can lie anywhere in a file of gigabytes.

import { open } from "node:fs/promises";

const EXTRA_SAMPLES = 338;

/** What the channels beyond the colours are: 0 for none of alpha's business, 1 and 2 for alpha. */
export async function extraSamplesOf(tiff: string | Uint8Array): Promise<number[]> {
  if (typeof tiff !== "string") {
    return readShorts(async (at, length) => Buffer.from(tiff.subarray(at, at + length)), EXTRA_SAMPLES);
  }
  const file = await open(tiff);
  try {
    const read = async (at: number, length: number) =>
      (await file.read(Buffer.alloc(length), 0, length, at)).buffer;
    return await readShorts(read, EXTRA_SAMPLES);
  } finally {
    await file.close();
  }
}

type Read = (at: number, length: number) => Promise<Buffer>;

/** None when the directory lacks the tag. */
async function readShorts(read: Read, tag: number): Promise<number[]> {
  const head = await read(0, 16);
  const isLittleEndian = head.toString("latin1", 0, 2) === "II";
  const number = (bytes: Buffer, at: number, length: number) =>
    isLittleEndian ? bytes.readUIntLE(at, length) : bytes.readUIntBE(at, length);

  // A BigTIFF has offsets and counts of eight bytes, of which no file needs more than six.
  const isBig = number(head, 2, 2) === 43;
  const wide = (bytes: Buffer, at: number) =>
    isBig ? number(bytes, isLittleEndian ? at : at + 2, 6) : number(bytes, at, 4);
  const [countBytes, entryBytes, offsetBytes] = isBig ? [8, 20, 8] : [2, 12, 4];

  const directory = wide(head, isBig ? 8 : 4);
  const entryCount = number(await read(directory, countBytes), isLittleEndian ? 0 : countBytes - 2, 2);
  const entries = await read(directory + countBytes, entryCount * entryBytes);
  for (let at = 0; at < entries.length; at += entryBytes) {
    if (number(entries, at, 2) !== tag) continue;
    const length = wide(entries, at + 4);
    const valueAt = at + 4 + offsetBytes;
    const isInline = length * 2 <= offsetBytes;
    const values = isInline ? entries.subarray(valueAt) : await read(wide(entries, valueAt), length * 2);
    return Array.from({ length }, (_, index) => number(values, index * 2, 2));
  }
  return [];
}
