import { join, parse } from "node:path";
import { writeFileAtomically } from "@main/lib/files";
import { OutputFolder } from "@main/modules/batch";
import type { VectorSpace } from "@main/services/embedding";
import { fsGuardService } from "@main/services/fs-guard";
import { logInfo } from "@main/services/logger";
import { holdStageDir } from "@main/services/staging";
import { collectKeptFiles } from "@shared/dedupe";
import type { IpcData } from "@shared/ipc";
import type {
  DedupeDetailsParams,
  DedupeExportParams,
  DedupeResult,
  DedupeResultV2,
  IsoTime,
} from "@shared/types";
import { detailsFilename, listDetailRows, toDetailsCsv } from "./details-csv";
import { LruMap } from "./lru-map";

export interface PipelineResult {
  v2: DedupeResultV2;
  legacy: DedupeResult;
}

interface HeldResult extends PipelineResult {
  folder: string;
  releaseFolder: () => void;
}

/** About 16 MB. */
const CACHED_VECTORS = 8000;
/** A page lets go of its result when it no longer shows it. A partner that has gone never does. */
const HELD_RESULTS = 12;

/** Holds each result for as long as it is reviewed, by a page, a partner or for a workflow, and exports it. */
export class DedupeService {
  /** By the SHA-256 of a file's content. */
  readonly vectorCache = new LruMap<{ vec: Float32Array; space: VectorSpace }>(CACHED_VECTORS);
  /** By the time of their run, the oldest first. */
  private readonly held = new Map<IsoTime, HeldResult>();
  /** Of the last run. It is missing once it is cleared, whatever else is held. */
  private latest?: HeldResult;

  get lastResult(): DedupeResult | null {
    return this.latest?.legacy ?? null;
  }

  get lastResultV2(): DedupeResultV2 | null {
    return this.latest?.v2 ?? null;
  }

  /** A review may last all day; its files stay for as long as its result does. */
  holdResult(result: PipelineResult, folder: string): void {
    this.latest = { ...result, folder, releaseFolder: holdStageDir(folder) };
    this.held.set(result.v2.scannedAt, this.latest);
    const [oldest] = this.held.keys();
    if (this.held.size > HELD_RESULTS) this.clearResult(oldest);
  }

  /** Without a name, that of the last run. */
  clearResult(scannedAt = this.lastResultV2?.scannedAt): void {
    const result = this.held.get(scannedAt ?? "");
    if (!result) return;
    result.releaseFolder();
    this.held.delete(result.v2.scannedAt);
    if (result === this.latest) this.latest = undefined;
  }

  /** With all that `holdResult` takes. */
  findHeld(scannedAt: IsoTime): HeldResult | undefined {
    return this.held.get(scannedAt);
  }

  /** Without a name, that of the last run. */
  findResult(scannedAt?: IsoTime): DedupeResultV2 | null {
    return scannedAt ? (this.held.get(scannedAt)?.v2 ?? null) : this.lastResultV2;
  }

  /**
   * Copies the kept images under their names, over any files that have those. Only where that would replace
   * an original or a file of the library does a copy get a number. A failed copy ends it.
   */
  async exportAvailable({
    outputDir,
    exclude,
    scannedAt,
  }: DedupeExportParams): Promise<IpcData<"dedupe:export">> {
    const kept = collectKeptFiles(this.requireResult(scannedAt), exclude);
    const output = await OutputFolder.open(
      outputDir,
      kept.map(({ path }) => path),
    );

    const files: string[] = [];
    for (const { file, path } of kept) {
      const { name, ext } = parse(file);
      const outputName = output.claimForCopy(name, ext, path);
      await output.copy(outputName, path);
      files.push(outputName);
    }
    logInfo("MAIN", `[dedupe] 导出 ${files.length} 张到 ${outputDir}`);
    return { exported: files.length, files, outputDir };
  }

  async exportDetails({
    outputDir,
    decisions = {},
    scannedAt,
  }: DedupeDetailsParams): Promise<IpcData<"dedupe:export-details">> {
    const rows = listDetailRows(this.requireResult(scannedAt), decisions);
    await fsGuardService.ensureOutputWritable(outputDir);

    const filePath = join(outputDir, detailsFilename(new Date()));
    await writeFileAtomically(filePath, toDetailsCsv(rows));
    logInfo("MAIN", `[dedupe] 明细导出 ${rows.length} 行 → ${filePath}`);
    return { filePath, rows: rows.length };
  }

  /** One reviewer's exclusions must never be applied to the batch of another, who ran later. */
  requireResult(scannedAt: IsoTime | undefined): DedupeResultV2 {
    const result = this.findResult(scannedAt);
    if (!result) throw new Error("没有可导出的去重结果，请先运行去重");
    return result;
  }
}

export const dedupeService = new DedupeService();
