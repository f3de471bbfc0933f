// Everything that a picture needs on its way into the archive and that does not depend on its turn.

import { randomUUID } from "node:crypto";
import { createReadStream } from "node:fs";
import { mkdir, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { limitConcurrency } from "@main/lib/limit-concurrency";
import { sharp } from "@main/lib/sharp";
import { embeddingService } from "@main/services/embedding";
import { hashService } from "@main/services/hash";
import { ingestRepository } from "@main/services/ingest";
import { logWarn } from "@main/services/logger";
import { thumbnailService } from "@main/services/thumbnail";
import { AppError, errorMessage } from "@shared/errors";
import type { ScannedFile } from "@shared/types";

/** On the library's disk, so that a copy reaches its place by a rename. The dot hides it from the inventory. */
const INTAKE_FOLDER = ".incoming";
const COPY_CHUNK_BYTES = 1024 * 1024;
/** Each holds a whole decoded picture in memory, and the cloud services ration their requests. */
const EMBEDDINGS_AT_ONCE = 4;

export interface HashedFile extends ScannedFile {
  hash: string;
}

/** A whole copy of a source file, and what was derived from that copy. */
export interface Incoming {
  copyPath: string;
  width: number;
  height: number;
  format: string;
  thumbnail: PromiseSettledResult<Buffer>;
  /** Null when embedding is unavailable. */
  vector: PromiseSettledResult<Float32Array> | null;
}

/** Gives `use` an intake, and leaves nothing of it in the library afterwards. */
export async function withIntake(root: string, use: (intake: Intake) => Promise<void>): Promise<void> {
  const folder = join(root, INTAKE_FOLDER);
  // What a crash left here are only copies: their sources were never touched.
  await removeCopies(folder);
  await mkdir(folder, { recursive: true });
  try {
    await use(new Intake(folder));
  } finally {
    await removeCopies(folder);
  }
}

/**
 * The source is the seller's and may change at any time. It is therefore copied first and checked against
 * its hash; record, thumbnail and vector all come from the copy, and cannot show another picture than it.
 */
export class Intake {
  private readonly canEmbed = embeddingService.getCapability().available;
  private readonly whenModelIsFree = limitConcurrency(EMBEDDINGS_AT_ONCE);
  private readonly hashesAhead = new Set<string>();

  constructor(private readonly folder: string) {}

  /**
   * Null leaves the file to `receive` at its turn. So it is with content that will most likely turn out a
   * duplicate, since a vector from the cloud costs money, and after a failure, whose cause may have been
   * another copy that filled the disk.
   */
  async receiveAhead(file: HashedFile, stopped: AbortSignal): Promise<Incoming | null> {
    if (this.hashesAhead.has(file.hash) || ingestRepository.findByHash(file.hash)) return null;
    this.hashesAhead.add(file.hash);
    return this.receive(file, stopped).catch(() => null);
  }

  async receive(file: HashedFile, stopped?: AbortSignal): Promise<Incoming> {
    const copyPath = join(this.folder, `${randomUUID()}.tmp`);
    try {
      // Flushed, or after a power cut there could be a record whose file is empty.
      await writeFile(copyPath, chunksOf(file.path), { flag: "wx", flush: true, signal: stopped });
      await assertSameContent(copyPath, file);
      const { width, height, format } = await sharp(copyPath).metadata();

      stopped?.throwIfAborted();
      const [thumbnail] = await Promise.allSettled([thumbnailService.render(copyPath)]);
      return { copyPath, width, height, format, thumbnail, vector: await this.embed(copyPath, stopped) };
    } catch (error) {
      await removeCopies(copyPath);
      throw error;
    }
  }

  /** Frees the space of a copy that was refused. One that has been moved into the archive stays there. */
  async discard(incoming: Incoming | null): Promise<void> {
    if (incoming) await removeCopies(incoming.copyPath);
  }

  private async embed(path: string, stopped?: AbortSignal): Promise<Incoming["vector"]> {
    if (!this.canEmbed) return null;
    const embedding = this.whenModelIsFree(() => embeddingService.embedFile(path), stopped);
    return (await Promise.allSettled([embedding]))[0];
  }
}

/** Opens the file only when it is read, so that a failure to open it has somebody to hear it. */
async function* chunksOf(path: string): AsyncGenerator<Buffer> {
  yield* createReadStream(path, { highWaterMark: COPY_CHUNK_BYTES });
}

async function assertSameContent(copyPath: string, { hash, sizeBytes }: HashedFile): Promise<void> {
  const isSame = (await stat(copyPath)).size === sizeBytes && (await hashService.sha256(copyPath)) === hash;
  if (!isSame) throw new AppError("E_STATE", "文件在导入过程中被修改，未入库，请重新导入");
}

async function removeCopies(path: string): Promise<void> {
  try {
    await rm(path, { recursive: true, force: true });
  } catch (error) {
    logWarn("MAIN", `[import] 临时副本清理失败 ${path}: ${errorMessage(error)}`);
  }
}
