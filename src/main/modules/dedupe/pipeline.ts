import { galleryRepository } from "@main/modules/gallery";
import { libraryService } from "@main/services/library";
import { logInfo } from "@main/services/logger";
import { settingsService } from "@main/services/settings";
import { runWorkerPool, type TaskContext } from "@main/services/task";
import { isAutoProcessed } from "@shared/dedupe";
import { AppError } from "@shared/errors";
import type { DedupeParams, DedupeStage, DedupeStageStats, DuplicateGroup } from "@shared/types";
import {
  completeVectors,
  ensureGalleryVectorSpec,
  isGalleryVectorSpecCurrent,
  readCandidates,
} from "./archive";
import { ConfirmedCopies } from "./copies";
import { type Digests, digestFiles, ExactDuplicateDetector } from "./exact-detector";
import { matchGallery } from "./gallery-match";
import { memberPaths } from "./groups";
import { type FileMeta, getImageMetadata } from "./metadata";
import { areOfLoadedModel, cacheVectors, embedNewImages, type NewVectors } from "./new-vectors";
import { makePause } from "./pace";
import { PerceptualHashDetector } from "./perceptual-detector";
import type { GalleryTarget } from "./repository";
import { buildResults, type Findings, listGroups, noFindings } from "./result";
import { findSelfGroups } from "./self-groups";
import type { PipelineResult } from "./service";

const METADATA_WORKERS = 8;
const MAX_MODEL_CHANGES = 3;
const COMPLETED: DedupeStageStats = { stage: "COMPLETED", count: 0, durationMs: 0 };

/** Finds the duplicates of a folder's images, among themselves or in the archive. One instance serves one run. */
export class DedupePipeline {
  private readonly stages: DedupeStageStats[] = [];
  private stageBeganAt = 0;

  constructor(private readonly params: DedupeParams) {}

  async run(ctx: TaskContext): Promise<PipelineResult> {
    const { mode, folder } = this.params;
    const target = mode === "gallery" ? requireTarget(this.params) : null;

    this.stageBeganAt = performance.now();
    const files = await scanFiles(folder, ctx);
    this.endStage("SCANNING", files.length, ctx);
    if (files.length === 0) return buildResults(mode, noFindings(), [], [COMPLETED]);

    const found = await (target ? this.findInGallery(files, target, ctx) : this.findAmong(files, ctx));
    const findings = { ...noFindings(), total: files.length, ...found };
    const groups = listGroups(findings);
    this.endStage("BUILDING_RESULT", groups.length, ctx);
    cacheVectors([...findings.vectors, ...findings.keeperVectors]);

    logInfo("MAIN", `[dedupe-pipeline] 完成（${mode}）${describeFindings(findings)}`);
    return buildResults(mode, findings, groups, [...this.stages, COMPLETED]);
  }

  /** Each level takes what the cheaper ones have left over; the model takes all but the confirmed copies. */
  private async findAmong(files: FileMeta[], ctx: TaskContext): Promise<Partial<Findings>> {
    const { thresholdHard: hard, thresholdGray: gray, phashNearThreshold } = settingsService.getAll();
    const [onProgress, throwIfCancelled] = [ctx.progress.bind(ctx), ctx.throwIfCancelled.bind(ctx)];

    const exact = await new ExactDuplicateDetector().detect(files, onProgress, throwIfCancelled);
    // Equal bytes that are no picture, such as empty downloads, go on alone and are named as failures.
    const equalPictures = exact.groups.filter(({ items }) => items.every(({ width }) => width > 0));
    const copies = new ConfirmedCopies(equalPictures, ctx);
    const exactGroups = equalPictures.map((group) => copies.settle(group));
    this.endStage("HASHING", exact.hashedFiles.size, ctx);

    const detector = new PerceptualHashDetector(phashNearThreshold);
    const near = await detector.detect(files, memberPaths(exact.groups), onProgress, throwIfCancelled);
    await copies.lookAmong(near.groups.map(({ items }) => items));
    const phashGroups = near.groups.map((group) => copies.settle(group));
    this.endStage("PERCEPTUAL_HASH", near.hashedFiles.size, ctx);

    const wanted = files.filter(({ path }) => !copies.has(path));
    const embedded = await embedWithOneModel(wanted, exact.hashedFiles, ctx);
    const settled = memberPaths([...exactGroups, ...phashGroups].filter(isAutoProcessed));
    const vectors = embedded.vectors.filter(({ meta }) => !settled.has(meta.path));
    const keeperVectors = embedded.vectors.filter(({ meta }) => settled.has(meta.path));
    this.endStage("EMBEDDING", vectors.length, ctx);

    const selfGroups = await findSelfGroups(
      // What the settled groups keep comes last, so that it never changes how the other images group.
      [...vectors, ...keeperVectors],
      [...equalPictures, ...near.groups],
      copies,
      { hard, gray },
      makePause(throwIfCancelled),
    );
    this.endStage("SELF_CLUSTER", selfGroups.length, ctx);

    const joined = memberPaths(selfGroups);
    const standsAlone = ({ items }: DuplicateGroup) => !items.some(({ path }) => joined.has(path));
    return {
      vectors,
      keeperVectors,
      failed: embedded.failed,
      exactGroups: exactGroups.filter(standsAlone),
      phashGroups: phashGroups.filter(standsAlone),
      selfGroups,
    };
  }

  private async findInGallery(
    files: FileMeta[],
    target: GalleryTarget,
    ctx: TaskContext,
  ): Promise<Partial<Findings>> {
    const { thresholdHard: hard, thresholdGray: gray } = settingsService.getAll();
    this.skipStage("HASHING");
    this.skipStage("PERCEPTUAL_HASH");

    const digests = await digestFiles(files, () => ctx.throwIfCancelled());
    let embedded = await embedWithOneModel(files, digests, ctx);
    this.endStage("EMBEDDING", embedded.vectors.length, ctx);
    this.skipStage("SELF_CLUSTER");

    const candidates = await readCandidates(target, ctx);
    const specUpgraded = await ensureGalleryVectorSpec(ctx);
    await completeVectors(candidates, ctx);
    for (let changes = 1; !(await areOfLoadedModel(embedded)) || !isGalleryVectorSpecCurrent(); changes++) {
      giveUpAfter(changes);
      embedded = await embedWithOneModel(files, digests, ctx);
      const again = await ensureGalleryVectorSpec(ctx);
      specUpgraded.rebuilt = Math.max(specUpgraded.rebuilt, again.rebuilt);
      specUpgraded.failed += again.failed;
      await completeVectors(candidates, ctx);
    }

    const { vectors } = embedded;
    const match = await matchGallery({ vectors, digests }, candidates, target, { hard, gray }, ctx);
    this.endStage("GALLERY_MATCH", match.conflicts.length, ctx);
    // An archived twin says all about a file that the model could not take.
    const settled = new Set(match.conflicts.map(({ hitGroup }) => hitGroup.file));
    const failed = embedded.failed.filter(({ file }) => !settled.has(file));
    return { ...match, vectors, failed, specUpgraded };
  }

  private endStage(stage: DedupeStage, count: number, ctx: TaskContext): void {
    const now = performance.now();
    this.stages.push({ stage, count, durationMs: Math.round(now - this.stageBeganAt) });
    this.stageBeganAt = now;
    ctx.throwIfCancelled();
  }

  private skipStage(stage: DedupeStage): void {
    this.stages.push({ stage, count: 0, durationMs: 0 });
  }
}

function requireTarget({ storeId, categoryId }: DedupeParams): GalleryTarget {
  if (!storeId || !categoryId) throw new AppError("E_PARAM", "图库去重需要先选择目标店铺与品类");
  if (!galleryRepository.getStore(storeId) || !galleryRepository.getCategory(categoryId)) {
    throw new AppError("E_DB_NOT_FOUND", "店铺/品类不存在");
  }
  return { storeId, categoryId };
}

async function scanFiles(folder: string, ctx: TaskContext): Promise<FileMeta[]> {
  const { files } = await libraryService.scanImages(folder);
  ctx.completed(0, files.length);
  ctx.progress(0, files.length, "扫描文件…");
  return runWorkerPool(METADATA_WORKERS, files, ({ path, filename }) => {
    ctx.throwIfCancelled();
    return getImageMetadata(path).catch(() => ({ path, filename, width: 0, height: 0, fileSize: 0 }));
  });
}

async function embedWithOneModel(files: FileMeta[], digests: Digests, ctx: TaskContext): Promise<NewVectors> {
  for (let changes = 1; ; changes++) {
    const embedded = await embedNewImages(files, digests, ctx);
    if (await areOfLoadedModel(embedded)) return embedded;
    giveUpAfter(changes);
  }
}

function giveUpAfter(modelChanges: number): void {
  if (modelChanges > MAX_MODEL_CHANGES) throw new Error("比对期间识别组件多次变更，请选定模型后重新去重");
}

function describeFindings(findings: Findings): string {
  const { total, vectors, failed, exactGroups, phashGroups, selfGroups, conflicts } = findings;
  const cached = vectors.filter(({ fromCache }) => fromCache).length;
  return (
    `${total} 张（缓存 ${cached}）：exact ${exactGroups.length} phash ${phashGroups.length} ` +
    `self ${selfGroups.length} gallery ${conflicts.length} available ${vectors.length} failed ${failed.length}`
  );
}
