/** Without a Mac's own tool, a disk image is an ISO file system in Apple's compressed wrapper (UDIF). */

import { readFile, rm, writeFile } from "node:fs/promises";
import { promisify } from "node:util";
import { crc32, deflate } from "node:zlib";
import { runOrFail } from "../lib/project.mjs";

const SECTOR_BYTES = 512;
const CHUNK_SECTORS = 2048;
const ZLIB_CHUNK = 0x80000005;
const LAST_CHUNK = 0xffffffff;
const WHOLE_DISK = 0xfffffffe;
/** The kind of checksum, and its length in bits. */
const CRC32 = [2, 32];

/**
 * @param {string} folder
 * @param {string} volumeName
 * @param {string} path
 */
export async function makeDiskImage(folder, volumeName, path) {
  if (process.platform === "darwin") {
    return runOrFail("hdiutil", [
      "create",
      "-volname",
      volumeName,
      "-srcfolder",
      folder,
      "-format",
      "UDZO",
      path,
    ]);
  }
  const iso = `${path}.iso`;
  try {
    // -R keeps names, links and modes. With -r nothing would be writable, not even to lift the quarantine.
    // -D lets folders lie deeper than eight levels.
    await runOrFail("xorriso", [
      "-report_about",
      "SORRY",
      "-as",
      "mkisofs",
      "-R",
      ...["-uid", "0", "-gid", "0"],
      "-D",
      "-l",
      "-no-pad",
      "-V",
      volumeName,
      "-o",
      iso,
      folder,
    ]);
    await writeFile(path, await wrap(await readFile(iso)));
  } finally {
    await rm(iso, { force: true });
  }
}

/** The compressed chunks, then the table of where each lies, then a trailer that leads to both. @param {Buffer} disk */
async function wrap(disk) {
  const sectors = disk.length / SECTOR_BYTES;
  const chunks = [];
  const entries = [];
  let dataBytes = 0;
  for (let first = 0; first < sectors; first += CHUNK_SECTORS) {
    const count = Math.min(CHUNK_SECTORS, sectors - first);
    const chunk = await promisify(deflate)(
      disk.subarray(first * SECTOR_BYTES, (first + count) * SECTOR_BYTES),
    );
    chunks.push(chunk);
    entries.push(chunkEntry(ZLIB_CHUNK, first, count, dataBytes, chunk.length));
    dataBytes += chunk.length;
  }
  entries.push(chunkEntry(LAST_CHUNK, sectors, 0, dataBytes, 0));

  const data = Buffer.concat(chunks);
  const diskChecksum = crc32(disk);
  const table = propertyList(blockTable(sectors, diskChecksum, entries));
  return [data, table, trailer(data, table, sectors, diskChecksum)];
}

/**
 * @param {number} kind
 * @param {number[]} place first sector and sectors on the disk, offset and bytes in the file
 */
function chunkEntry(kind, ...place) {
  return record(40, [
    [0, kind],
    [8, ...place.map(BigInt)],
  ]);
}

/**
 * @param {number} sectors
 * @param {number} diskChecksum
 * @param {Buffer[]} entries
 */
function blockTable(sectors, diskChecksum, entries) {
  const head = record(204, [
    [0, "mish", 1], // Signature and version
    [16, BigInt(sectors)],
    [32, CHUNK_SECTORS + 8, WHOLE_DISK], // The buffer that a reader needs, and the partition
    [64, ...CRC32, diskChecksum],
    [200, entries.length],
  ]);
  return Buffer.concat([head, ...entries]);
}

/** @param {Buffer} table */
function propertyList(table) {
  const name = "whole disk (Apple_ISO : 0)";
  return Buffer.from(`<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict><key>resource-fork</key><dict><key>blkx</key><array><dict>
<key>Attributes</key><string>0x0050</string>
<key>CFName</key><string>${name}</string>
<key>Data</key><data>${table.toString("base64")}</data>
<key>ID</key><string>0</string>
<key>Name</key><string>${name}</string>
</dict></array></dict></dict>
</plist>
`);
}

/**
 * @param {Buffer} data
 * @param {Buffer} table
 * @param {number} sectors
 * @param {number} diskChecksum
 */
function trailer(data, table, sectors, diskChecksum) {
  return record(512, [
    [0, "koly", 4, 512, 1], // Signature, version, own length, flags
    [32, BigInt(data.length)],
    [56, 1, 1], // Segment one of one
    [80, ...CRC32, crc32(data)],
    [216, BigInt(data.length), BigInt(table.length)],
    [352, ...CRC32, crc32(record(4, [[0, diskChecksum]]))], // Over the checksums of all partitions
    [488, 2, BigInt(sectors)], // One partition, without a map
  ]);
}

/**
 * Zeros but for the given runs of fields, all big-endian: a number takes four bytes, a bigint eight.
 * @param {number} bytes
 * @param {[offset: number, ...fields: (string | number | bigint)[]][]} runs
 */
function record(bytes, runs) {
  const buffer = Buffer.alloc(bytes);
  for (let [offset, ...fields] of runs) {
    for (const field of fields) {
      if (typeof field === "string") offset += buffer.write(field, offset);
      else if (typeof field === "bigint") offset = buffer.writeBigUInt64BE(field, offset);
      else offset = buffer.writeUInt32BE(field, offset);
    }
  }
  return buffer;
}
