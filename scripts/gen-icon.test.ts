/*
 * Runs the icon script on a drawing twice as wide as it is high, then finds the pictures in both
 * containers through the stored offsets and lengths, so that a wrong size field fails the test
 * too.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { runScript } from "@kit/script";
import { tempDir } from "@kit/temp";
import { writeTree } from "@kit/tree";
import sharp from "sharp";
import { expect, it } from "vitest";

const WIDE_DRAWING = `<svg xmlns="http://www.w3.org/2000/svg" width="64" height="32"><rect width="64" height="32"/></svg>`;

it("writes containers in which every picture can be found, square and with clear margins", async () => {
  const cwd = writeTree(tempDir(), { "build/icon.svg": WIDE_DRAWING });

  await runScript("gen-icon", { cwd });

  const ico = readFileSync(join(cwd, "build/icon.ico"));
  const icoImages = Array.from({ length: ico.readUInt16LE(4) }, async (_, index) => {
    // Entries of 16 bytes follow the 6-byte head; each gives its picture's length at 8 and its
    // offset at 12.
    const entry = ico.subarray(6 + 16 * index);
    return [
      entry[0],
      await clearEdge(ico.subarray(entry.readUInt32LE(12)).subarray(0, entry.readUInt32LE(8))),
    ];
  });
  // An edge of 256 does not fit into one byte and is stored as 0, so the last pair is [0, 256].
  expect(await Promise.all(icoImages)).toEqual(
    [16, 24, 32, 48, 64, 128, 256].map((edge) => [edge % 256, edge]),
  );

  const icns = readFileSync(join(cwd, "build/icon.icns"));
  const icnsEdges = [];
  // A box's length counts its own 8-byte head, so adding it lands on the next box.
  for (let at = 8; at < icns.readUInt32BE(4); at += icns.readUInt32BE(at + 4)) {
    icnsEdges.push(await clearEdge(icns.subarray(at + 8, at + icns.readUInt32BE(at + 4))));
  }
  expect(icnsEdges).toEqual([32, 64, 128, 256, 256, 512, 512, 1024]);
});

/** The edge length of a square picture whose corner is transparent. */
async function clearEdge(png: Buffer) {
  const { data, info } = await sharp(png).raw().toBuffer({ resolveWithObject: true });
  return info.width === info.height && data[3] === 0 && info.width;
}
