import { subtle } from "node:crypto";
import { stat } from "node:fs/promises";
import { extname } from "node:path";
import { chooseGround, isTransparent } from "@main/lib/ground";
import { readRegularFile } from "@main/lib/picture-file";
import { sharp } from "@main/lib/sharp";
import { hashService } from "@main/services/hash";
import { errorCode } from "@shared/errors";
import type { LocalFile } from "../green";

/** Of the moderation service, for one picture. */
const MAX_UPLOAD_BYTES = 20_000_000;

const CHANGED_MESSAGE = "图片在检测期间被修改，请重新检测";

/**
 * A design under check. Its result is stored under its digest, and the seller may save the file again at any
 * moment: nothing that was found in the new picture may end up under the digest of the old.
 */
export class DesignFile {
  private constructor(
    readonly path: string,
    readonly sha256: string,
    private readonly version: string,
  ) {}

  static async open(path: string): Promise<DesignFile> {
    const version = await versionOf(path);
    return new DesignFile(path, await hashService.sha256(path), version);
  }

  async assertUnchanged(): Promise<void> {
    if ((await versionOf(this.path)) !== this.version) throw new Error(CHANGED_MESSAGE);
  }

  async readForUpload(maxBytes = MAX_UPLOAD_BYTES): Promise<LocalFile> {
    const bytes = await readRegularFile(this.path);
    const digest = Buffer.from(await subtle.digest("SHA-256", bytes)).toString("hex");
    if (digest !== this.sha256) throw new Error(CHANGED_MESSAGE);
    // What cannot be decoded here goes as it is: the service may know the format.
    const drawn = await drawForUpload(bytes, maxBytes).catch(() => null);
    return drawn ? { bytes: drawn, extension: ".png" } : { bytes, extension: extname(this.path) };
  }
}

/** Changes when the file is saved again. */
export async function versionOf(path: string): Promise<string> {
  const { size, mtimeMs } = await stat(path).catch((error) => {
    throw errorCode(error) === "ENOENT" ? new Error("图片不存在，可能已被改名、移动或删除") : error;
  });
  return `${size}:${mtimeMs}`;
}

/**
 * The design on its ground, and no larger than the service takes; null where the file will do as it is. A service
 * that drops the alpha would see black ink on black, and call it clean.
 */
async function drawForUpload(bytes: Buffer, maxBytes: number): Promise<Buffer<ArrayBuffer> | null> {
  if (bytes.length <= maxBytes && !(await isTransparent(bytes))) return null;

  const background = await chooseGround(bytes);
  const { autoOrient } = await sharp(bytes).metadata();
  for (let width = autoOrient.width; ; ) {
    const design = sharp(bytes).autoOrient().flatten({ background }).resize({ width });
    const drawn = (await design.png().toBuffer()) as Buffer<ArrayBuffer>;
    if (drawn.length <= maxBytes) return drawn;
    // A smaller picture takes more bytes for each pixel, hence the tenth less.
    width = Math.floor(width * 0.9 * Math.sqrt(maxBytes / drawn.length));
  }
}
