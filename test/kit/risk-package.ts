import { copyFileSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { crc32, deflateRawSync } from "node:zlib";
import { tempDir } from "./temp";
import { listFiles, writeTree } from "./tree";

/** The fields of a line of the record file. */
export interface PackageRecord extends Record<string, unknown> {
  /** A picture anywhere on the disk, which is copied into the package and becomes the record's `image`. */
  picture?: string;
}

export interface ZipEntry {
  /** Bytes go in as they are, without the mark of UTF-8. */
  name: string | Buffer;
  content: string | Buffer;
  isLink?: boolean;
  isFromWindows?: boolean;
  /** What the zip claims, where that is not the truth. */
  claims?: { sizeBytes?: number; checksum?: number };
}

/**
 * Writes a risk data package and answers its folder. Unless it says otherwise a record is a trademark
 * violation: an image when it has a picture, else a text.
 *
 *     makeRiskPackage([{ picture: path, title: "勾形标志" }, { title: "品牌词", keywords: ["nike"] }]);
 */
export function makeRiskPackage(records: PackageRecord[], manifest: Record<string, unknown> = {}): string {
  const root = tempDir();
  mkdirSync(join(root, "images"));
  const lines = records.map(({ picture, ...fields }) => {
    const image = picture && basename(picture);
    if (picture) copyFileSync(picture, join(root, "images", image!));
    const kind = picture ? "image" : "text";
    return `${JSON.stringify({ kind, verdict: "violation", category: "trademark", image, ...fields })}\n`;
  });
  return writeTree(root, {
    "records.jsonl": lines.join(""),
    "manifest.json": JSON.stringify({
      schema: "gravomi-risk-package",
      schemaVersion: "1.0",
      source: "thirdparty",
      generatedAt: "2026-03-01T08:00:00.000Z",
      generatedBy: { name: "test" },
      recordFile: "records.jsonl",
      recordFormat: "jsonl",
      ...manifest,
    }),
  });
}

/** Answers the zip's path. `more` follows the folder's own files. */
export function zipFolder(
  folder: string,
  zipPath = join(tempDir(), "风险包.zip"),
  more: ZipEntry[] = [],
): string {
  const files = listFiles(folder).map((name) => ({ name, content: readFileSync(join(folder, name)) }));
  const stored: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const entry of [...files, ...more] as ZipEntry[]) {
    const { name, description, data } = pack(entry);
    const mode = entry.isLink ? 0o120777 : 0o100644;
    stored.push(Buffer.concat([words(0x4b50, 0x0403), description, name, data]));
    directory.push(
      words(0x4b50, 0x0201, entry.isFromWindows ? 0x0014 : 0x031e),
      description,
      words(0, 0, 0, 0, mode, ...halves(offset)),
      name,
    );
    offset += stored.at(-1)!.length;
  }
  const listing = Buffer.concat(directory);
  const end = words(
    0x4b50,
    0x0605,
    0,
    0,
    stored.length,
    stored.length,
    ...halves(listing.length),
    ...halves(offset),
    0,
  );
  writeFileSync(zipPath, Buffer.concat([...stored, listing, end]));
  return zipPath;
}

/** `description` is the part that an entry's own header and its line in the directory share. */
function pack({ name, content, claims }: ZipEntry) {
  const [nameBytes, bytes] = [Buffer.from(name), Buffer.from(content)];
  const data = deflateRawSync(bytes);
  const figures = [claims?.checksum ?? crc32(bytes), data.length, claims?.sizeBytes ?? bytes.length];
  const flags = typeof name === "string" ? 0x800 : 0;
  const description = words(20, flags, 8, 0, 0x21, ...figures.flatMap(halves), nameBytes.length, 0);
  return { name: nameBytes, description, data };
}

function words(...values: number[]): Buffer {
  return Buffer.from(Uint16Array.from(values).buffer);
}

function halves(value: number): number[] {
  return [value & 0xffff, value >>> 16];
}
