// Everything that a picture needs on its way into the archive and that does not depend on its turn.

import { sharp } from "@main/lib/sharp";
import { makeWorkingCopy, type WorkingCopy } from "@main/lib/working-copy";
import { dedupeService } from "@main/modules/dedupe";
import { admitVectorsOf, embeddingService, isSameSpace } from "@main/services/embedding";
import { hashService } from "@main/services/hash";
import { ingestRepository } from "@main/services/ingest";
import { removeQuietly, withIncomingFolder } from "@main/services/library";
import { thumbnailService } from "@main/services/thumbnail";
import { AppError, errorMessage } from "@shared/errors";
import { limitConcurrency } from "@shared/limit-concurrency";
import type { ScannedFile } from "@shared/types";
import type { Metadata } from "sharp";

/** The cloud services ration their requests. */
const CLOUD_REQUESTS_AT_ONCE = 4;
/** A progressive JPEG of 9,000 pixels takes half a gigabyte to decode, however small its file is. */
const HEAVY_DECODES_AT_ONCE = 3;
const HEAVY_ABOVE_PIXELS = 5000 * 5000;

export interface HashedFile extends ScannedFile {
  hash: string;
}

/** A whole copy of a source file, and what was derived from that copy. */
export interface Incoming {
  copyPath: string;
  width: number;
  height: number;
  format: string;
  thumbnail: Buffer;
  /** Null when embedding is unavailable. */
  vector: PromiseSettledResult<Float32Array> | null;
}

interface Decoded {
  thumbnail: PromiseSettledResult<Buffer>;
  vector: Incoming["vector"];
}

/** Gives `use` an intake, and leaves nothing of it in the library afterwards. */
export function withIntake(root: string, use: (intake: Intake) => Promise<void>): Promise<void> {
  return withIncomingFolder(root, (newCopyPath) => use(new Intake(newCopyPath)));
}

/**
 * The source is the seller's and may change at any time. It is therefore copied first and checked against
 * its hash; record, thumbnail and vector all come from the copy, and cannot show another picture than it.
 */
export class Intake {
  private readonly canEmbed = embeddingService.getCapability().available;
  private readonly whenCloudIsFree = limitConcurrency(CLOUD_REQUESTS_AT_ONCE);
  private readonly whenMemoryIsFree = limitConcurrency(HEAVY_DECODES_AT_ONCE);
  private readonly hashesAhead = new Set<string>();

  constructor(private readonly newCopyPath: () => string) {}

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

  /** Only the copy, for content of which all else is known. */
  async copy(file: HashedFile): Promise<string> {
    const copyPath = this.newCopyPath();
    try {
      const { hash, sizeBytes } = await hashService.copyAndDigest(file.path, copyPath);
      if (hash === file.hash && sizeBytes === file.sizeBytes) return copyPath;
      throw new AppError("E_STATE", "文件在入库过程中被修改，未入库，请重新入库");
    } catch (error) {
      removeQuietly(copyPath);
      throw error;
    }
  }

  async receive(file: HashedFile, stopped?: AbortSignal): Promise<Incoming> {
    const copyPath = await this.copy(file);
    try {
      const header = await sharp(copyPath).metadata();

      const decode = () => this.decode(copyPath, file.hash, stopped);
      const { thumbnail, vector } = await (isHeavy(header) ? this.whenMemoryIsFree(decode) : decode());
      // Half a file has a sound header. The thumbnail needs all of it.
      if (thumbnail.status === "rejected") {
        throw new AppError("E_IMAGE_DAMAGED", `未入库：${errorMessage(thumbnail.reason)}`);
      }
      // As it is seen: a phone stores an upright photo lying on its side.
      const { width, height } = header.autoOrient;
      return { copyPath, width, height, format: header.format, thumbnail: thumbnail.value, vector };
    } catch (error) {
      removeQuietly(copyPath);
      throw error;
    }
  }

  /** Frees the space of a copy that was refused. One that has been moved into the archive stays there. */
  discard(incoming: Incoming | null): void {
    if (incoming) removeQuietly(incoming.copyPath);
  }

  private async decode(path: string, hash: string, stopped?: AbortSignal): Promise<Decoded> {
    stopped?.throwIfAborted();
    if (!this.canEmbed) {
      const [thumbnail] = await Promise.allSettled([thumbnailService.render(path)]);
      return { thumbnail, vector: null };
    }
    const picture = makeWorkingCopy(path);
    const [thumbnail, vector] = await Promise.allSettled([
      picture.then((copy) => thumbnailService.renderWorkingCopy(copy)),
      findKnownVector(hash).then(async (known) => known ?? this.embed(await picture, stopped)),
    ]);
    return { thumbnail, vector };
  }

  private embed(picture: WorkingCopy, stopped?: AbortSignal): Promise<Float32Array> {
    stopped?.throwIfAborted();
    const embed = () => embeddingService.embedWorkingCopy(picture);
    return embeddingService.usesCloud() ? this.whenCloudIsFree(embed, stopped) : embed();
  }
}

/** The duplicate check has often had the same content recognised just before, and a cloud has been paid for it. */
async function findKnownVector(hash: string): Promise<Float32Array | undefined> {
  const known = dedupeService.vectorCache.get(hash);
  const loaded = known && (await embeddingService.loadedSpace());
  if (!loaded || !isSameSpace(known.space, loaded)) return;
  admitVectorsOf(loaded);
  return known.vec;
}

/** Only a plain JPEG or PNG is certain to be read a few rows at a time. */
function isHeavy({ width, height, format, isProgressive }: Metadata): boolean {
  const isStreamed = (format === "jpeg" || format === "png") && !isProgressive;
  return !isStreamed && width * height > HEAVY_ABOVE_PIXELS;
}
