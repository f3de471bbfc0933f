import { subtle } from "node:crypto";
import { mkdtemp, rm, statfs } from "node:fs/promises";
import { join } from "node:path";
import type { Raster } from "@main/lib/raster";
import { describeError, logError } from "@main/services/logger";
import { writeMaskCache } from "@main/services/removebg";
import { shell } from "@shell/index";
import { removeFolder } from "./folders";

/** A mask takes a byte for each pixel, so those of a long batch would fill the disk. */
const MAX_KEPT_BYTES = 2 * 1024 ** 3;
const MAX_SHARE_OF_FREE_SPACE = 0.1;

/** The masks of one batch, the newest ones. Any other is computed again when it is needed. */
export class BatchMasks {
  private readonly digests = new Map<number, string>();
  /** In bytes, by index, from the oldest to the newest. */
  private readonly keptSizes = new Map<number, number>();
  private isClosed = false;

  private constructor(
    private readonly dir: string,
    private readonly maxBytes: number,
  ) {}

  static async create(maxBytes = MAX_KEPT_BYTES): Promise<BatchMasks> {
    const dir = await mkdtemp(join(shell.info.tempDir, "gravomi-removebg-"));
    const { bavail, bsize } = await statfs(dir);
    return new BatchMasks(dir, Math.min(maxBytes, bavail * bsize * MAX_SHARE_OF_FREE_SPACE));
  }

  pathOf(index: number): string {
    return join(this.dir, `${index}.mask`);
  }

  async noteSource(index: number, source: Buffer): Promise<void> {
    this.digests.set(index, await digestOf(source));
  }

  /** Another picture can have the same path and size, and the mask would cut the old shape out of it. */
  async isOf(index: number, source: Buffer): Promise<boolean> {
    return this.digests.get(index) === (await digestOf(source));
  }

  /** Never fails: without its mask a result is still good. */
  async keep(index: number, mask: Raster): Promise<void> {
    if (this.isClosed) return;
    this.keptSizes.delete(index);
    this.keptSizes.set(index, mask.data.length);
    const path = this.pathOf(index);
    try {
      await this.dropOldest();
      // On a nearly full disk even one may be too many.
      if (this.keptSizes.has(index)) await writeMaskCache(path, mask);
    } catch (error) {
      const { message, stack } = describeError(error);
      logError("MAIN", `[removebg] 写 mask 缓存失败 path=${path}: ${message}`, stack);
    }
  }

  async close(): Promise<void> {
    this.isClosed = true;
    await removeFolder(this.dir);
  }

  private async dropOldest(): Promise<void> {
    let total = [...this.keptSizes.values()].reduce((sum, bytes) => sum + bytes, 0);
    for (const [index, bytes] of this.keptSizes) {
      if (total <= this.maxBytes) return;
      total -= bytes;
      this.keptSizes.delete(index);
      await rm(this.pathOf(index), { force: true });
    }
  }
}

async function digestOf(source: Buffer): Promise<string> {
  return Buffer.from(await subtle.digest("SHA-256", source)).toString("hex");
}
