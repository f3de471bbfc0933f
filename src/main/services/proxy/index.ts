// A proxy is the screen-sized copy that the board and the detail panel show in place of a large picture.
// It is named by the picture's content hash, so identical files share one and a changed file gets another.
import { rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { writeFileAtomically } from "@main/lib/files";
import { readFolderIfThere } from "@main/lib/folder";
import { sharp, uprightWithin } from "@main/lib/sharp";
import { TimeSlice } from "@main/lib/time-slice";
import { writeFailure } from "@main/services/fs-guard";
import { hashService } from "@main/services/hash";
import { PROXY } from "@shared/constants";
import { AppError, errorCode, errorMessage } from "@shared/errors";
import { fileNameOf } from "@shared/filename";
import { shell } from "@shell/index";

export const PROXY_FOLDER = "_proxy";
const FORMATS = ["jpg", "png"] as const;
type ProxyFormat = (typeof FORMATS)[number];

const PROXY_NAME = /^([0-9a-f]{16})\.(jpg|png)$/;
/** A folder outside the library may be on the board again tomorrow. */
const MAX_AGE_MS = 30 * 24 * 3600 * 1000;

class ProxyService {
  /** Since the start of the program. */
  private readonly onBoards = new Set<string>();

  /** Takes the library root's place while no library is configured. */
  fallbackProxyRoot(): string {
    return join(shell.info.userDataDir, "proxies");
  }

  /** The path of an up-to-date proxy of the source, made now when there is none. */
  async ensure(root: string, source: string): Promise<string> {
    const fileHash = await hashService.sha256(source);
    // A JPEG would turn transparent areas black, and the board shows its background through them.
    const format = (await hasAlpha(source)) ? "png" : "jpg";
    const proxy = proxyPath(root, fileHash, format);
    if (await isUpToDate(proxy, source)) return proxy;

    const picture = await render(source, format);
    await writeFileAtomically(proxy, picture).catch((error) => {
      // Nothing is wrong with the picture: the user must hear which disk does not take its copy.
      throw writeFailure(error, root, root === this.fallbackProxyRoot() ? "数据目录" : "图库文件夹");
    });
    return proxy;
  }

  /** `ensure` for a board, which draws the proxy again and again for as long as it is open. */
  async ensureForBoard(root: string, source: string): Promise<string> {
    const proxy = await this.ensure(root, source);
    this.onBoards.add(proxy);
    return proxy;
  }

  /** Deletes the proxy of a picture that has left the library, unless a board may show it. */
  async remove(root: string, fileHash: string): Promise<void> {
    const proxies = FORMATS.map((format) => proxyPath(root, fileHash, format));
    for (const proxy of proxies) if (!this.onBoards.has(proxy)) await rm(proxy, { force: true });
  }

  /** Deletes the old proxies of pictures that are not in the library, by the starts of their hashes. */
  async sweep(root: string, isArchived: (hashStart: string) => boolean): Promise<void> {
    const folder = join(root, PROXY_FOLDER);
    const slice = new TimeSlice();
    for (const name of (await readFolderIfThere(folder)).files) {
      await slice.yieldIfSpent();
      const hashStart = PROXY_NAME.exec(name)?.[1];
      const proxy = join(folder, name);
      if (!hashStart || this.onBoards.has(proxy) || isArchived(hashStart)) continue;
      // One that another program holds open can go another time.
      await removeIfOld(proxy).catch(() => {});
    }
  }

  clear(root: string): Promise<void> {
    return rm(join(root, PROXY_FOLDER), { recursive: true, force: true });
  }
}

export const proxyService = new ProxyService();

async function removeIfOld(proxy: string): Promise<void> {
  if (Date.now() - (await stat(proxy)).mtimeMs > MAX_AGE_MS) await rm(proxy, { force: true });
}

async function hasAlpha(source: string): Promise<boolean> {
  try {
    return (await sharp(source).metadata()).hasAlpha;
  } catch {
    // A damaged file is reported when it is rendered.
    return false;
  }
}

/**
 * The size of a picture's proxy before it is rounded to whole pixels. A board that took the rounded one would
 * have other proportions than the picture, by several pixels of a print.
 */
export async function exactProxySize(source: string): Promise<{ proxyWidth: number; proxyHeight: number }> {
  const { width, height } = (await sharp(source).metadata()).autoOrient;
  const longEdge = Math.max(width, height);
  return { proxyWidth: (width * PROXY.maxEdge) / longEdge, proxyHeight: (height * PROXY.maxEdge) / longEdge };
}

export function proxyPath(root: string, fileHash: string, format: ProxyFormat): string {
  return join(root, PROXY_FOLDER, `${fileHash.slice(0, 16)}.${format}`);
}

async function isUpToDate(proxy: string, source: string): Promise<boolean> {
  try {
    const [proxyStats, sourceStats] = await Promise.all([stat(proxy), stat(source)]);
    return proxyStats.mtimeMs >= sourceStats.mtimeMs;
  } catch {
    return false;
  }
}

async function render(source: string, format: ProxyFormat): Promise<Buffer> {
  const picture = uprightWithin(source, PROXY.maxEdge);
  const encoded =
    format === "png" ? picture.png({ compressionLevel: 9 }) : picture.jpeg({ quality: PROXY.quality });
  try {
    return await encoded.toBuffer();
  } catch (error) {
    if (errorCode(error) === "E_IMAGE_TOO_LARGE") throw error;
    const file = fileNameOf(source);
    throw new AppError("E_PROXY_DECODE_FAILED", `图片损坏或格式不支持：${file}（${errorMessage(error)}）`);
  }
}
