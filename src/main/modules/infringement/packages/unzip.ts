import { isUtf8 } from "node:buffer";
import { createWriteStream } from "node:fs";
import { mkdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { pipeline } from "node:stream/promises";
import { crc32 } from "node:zlib";
import { AppError } from "@shared/errors";
import yauzl, { type Entry, type ZipFile } from "yauzl";

/** Room for a few thousand large designs, and a stop to an archive that is made to fill the disk. */
const MAX_UNPACKED_GIB = 10;
const MAX_ENTRIES = 200_000;

const UTF8_FLAG = 0x800;
const UNICODE_PATH_FIELD = 0x7075;
const UNIX_SYSTEMS = [3, 19];
const UNIX_TYPE_MASK = 0o170000;
const UNIX_LINK = 0o120000;

/** Writes regular files only, and only below `folder`. The limits are checked before the first is written. */
export async function unzip(zipPath: string, folder: string): Promise<void> {
  const zip = await yauzl.openPromise(zipPath, { decodeStrings: false, autoClose: false });
  try {
    for (const { entry, name } of await listFiles(zip)) await extract(zip, entry, name, folder);
  } finally {
    zip.close();
  }
}

async function listFiles(zip: ZipFile): Promise<{ entry: Entry; name: string }[]> {
  if (zip.entryCount > MAX_ENTRIES) throw new AppError("E_PARAM", `文件数超过 ${MAX_ENTRIES} 个上限`);
  const files = [];
  let unpackedBytes = 0;
  for await (const entry of zip.eachEntry()) {
    const name = nameOf(entry);
    if (yauzl.validateFileName(name)) throw new AppError("E_PARAM", `路径超出风险数据包：${name}`);
    // yauzl fails an entry that unpacks to more than it declares.
    unpackedBytes += entry.uncompressedSize;
    if (unpackedBytes > MAX_UNPACKED_GIB * 2 ** 30)
      throw new AppError("E_PARAM", `解压后超过 ${MAX_UNPACKED_GIB}GB 上限`);

    if (entry.isEncrypted()) throw new AppError("E_PARAM", "压缩包设有密码，请解压后选择文件夹");

    const isLink = ((entry.externalFileAttributes >>> 16) & UNIX_TYPE_MASK) === UNIX_LINK;
    if (!isLink && !name.endsWith("/")) files.push({ entry, name });
  }
  return files;
}

/** An unmarked name should be in an old DOS code page, but macOS writes UTF-8 and a Chinese Windows GBK. */
function nameOf({ generalPurposeBitFlag: flags, fileNameRaw, extraFields, versionMadeBy }: Entry): string {
  const isMarked = (flags & UTF8_FLAG) !== 0 || extraFields.some(({ id }) => id === UNICODE_PATH_FIELD);
  if (isMarked) return yauzl.getFileNameLowLevel(flags, fileNameRaw, extraFields, false);
  // The bytes alone do not tell: "猫" in GBK is "è" in UTF-8.
  const isUnicode = UNIX_SYSTEMS.includes(versionMadeBy >> 8) && isUtf8(fileNameRaw);
  return new TextDecoder(isUnicode ? "utf-8" : "gbk").decode(fileNameRaw).replaceAll("\\", "/");
}

async function extract(zip: ZipFile, entry: Entry, name: string, folder: string): Promise<void> {
  const target = join(folder, name);
  await mkdir(dirname(target), { recursive: true });

  // yauzl does not look at the checksum, and a damaged picture would enter the library as evidence.
  let checksum = 0;
  async function* addToChecksum(chunks: AsyncIterable<Buffer>) {
    for await (const chunk of chunks) {
      checksum = crc32(chunk, checksum);
      yield chunk;
    }
  }
  await pipeline(await zip.openReadStreamPromise(entry), addToChecksum, createWriteStream(target));
  if (checksum !== entry.crc32) throw new AppError("E_PARAM", `文件已损坏：${name}`);
}
