/*
 * Renders the chosen boards into files, then reads those files back and rewrites them in place,
 * first enlarged and then compressed, as far as the parameters ask for it. The task checks the
 * session, folder, selection and bleed, and an error there rejects the whole run. Passes does the
 * work: rendering fills its list of written files, which the later passes go through, so it has to
 * come first. Within a pass, an error other than a cancellation is noted against its board or file
 * and the next one is taken.
 */
import { readFile } from "node:fs/promises";
import { OutputFolder } from "@main/modules/batch";
import { logWarn } from "@main/services/logger";
import { holdStageDir } from "@main/services/staging";
import { superResService } from "@main/services/superres";
import { type Task, TaskCancelledError, type TaskContext } from "@main/services/task";
import { bleedOutputSize, checkedBleed, hasBleed } from "@shared/bleed";
import { AppError, errorMessage } from "@shared/errors";
import { boardOutputStem } from "@shared/output-names";
import type {
  BleedSpec,
  BoardItem,
  ConvertCompressOptions,
  ConvertExportParams,
  ConvertExportTaskResult,
  ConvertSession,
  ConvertSuperResOptions,
  FileFailure,
} from "@shared/types";
import { convertService } from "../service";
import { compressPicture, type Encoding, upscalePicture } from "./encoding";
import { colorOf, renderBoard } from "./render";

const DEFAULT_JPG_QUALITY = 85;

/** Turns the selected boards of a session into print files, and then enlarges and compresses those. */
export class ConvertExportTask implements Task<ConvertExportTaskResult> {
  readonly type = "export";
  constructor(private readonly params: ConvertExportParams) {}

  async run(ctx: TaskContext): Promise<ConvertExportTaskResult> {
    const { session, sourcePaths } = convertService.require(this.params.sessionId);
    // The page may be gone, and its session with it, long before the last board is written.
    const release = holdStageDir(session.folder);
    // Runs after success, failure and cancellation alike, so the hold on the folder does not
    // outlast the task.
    return this.export(session, sourcePaths, ctx).finally(release);
  }

  private async export(
    session: ConvertSession,
    sourcePaths: string[],
    ctx: TaskContext,
  ): Promise<ConvertExportTaskResult> {
    const { itemIds, outputDir, superRes, compress } = this.params;
    const boards = selectBoards(session, itemIds);
    // A board that was cut out has another source than it began with; neither may be overwritten.
    const folder = await OutputFolder.open(outputDir, [
      ...sourcePaths,
      ...boards.map(({ srcPath }) => srcPath),
    ]);
    // Ids the session does not know have dropped out by now, so a list of nothing else ends here
    // too.
    if (boards.length === 0) throw new AppError("E_NO_SELECTED", "没有选中任何画板");
    // A bleed of zeros counts as given and replaces the session's. Checking it against the boards
    // now refuses a bad batch before its first file.
    const bleed = checkedBleed(this.params.bleed ?? session.bleed, boards, session.target);

    const passes = new Passes(this.params, boards, folder, ctx);
    const failed = await passes.render(session, bleed);
    // A pass that was not asked for leaves undefined here, which adds no fields when spread into
    // the result. Compression comes last because enlarging writes the file anew and could push it
    // over the threshold again.
    const enlarged = superRes && (await superResService.keepModel(() => passes.enlarge(superRes)));
    const compressed = compress && (await passes.compress(compress));

    const paths = passes.writtenPaths();
    // A canvas of 40×40 with 5 at the top is delivered as 40×45.
    const deliver = hasBleed(bleed) ? bleedOutputSize(session.target, bleed) : null;
    return {
      exported: paths.length,
      outputDir,
      paths,
      ...enlarged,
      ...compressed,
      ...passes.firstFailure,
      deliver,
      failed,
    };
  }
}

/** In the session's order. */
function selectBoards({ items }: ConvertSession, itemIds: string[]): BoardItem[] {
  // An id given twice selects its board once.
  const ids = new Set(itemIds);
  return items.filter(({ id }) => ids.has(id));
}

/**
 * What the later passes need to find a file, name it in a message and encode it as before.
 */
interface WrittenFile {
  /** The board's. */
  name: string;
  /**
   * As claimed from the folder, so it can differ from the board's name, as a_2.png does for a.jpg.
   */
  outputName: string;
  encoding: Encoding;
}

/** The passes of one export. Each takes one picture at a time, so that memory holds no more than that. */
class Passes {
  /**
   * Set by enlarging or compressing, whichever fails first. Boards that fail to render are listed
   * in the result instead.
   */
  firstFailure?: Pick<ConvertExportTaskResult, "passError">;
  /**
   * Holds just the boards whose file was written, so later passes skip the failed ones.
   */
  private readonly files: WrittenFile[] = [];
  private readonly progressTotal: number;
  /**
   * The steps of the passes already finished, counted in boards.
   */
  private progressBefore = 0;

  constructor(
    private readonly params: ConvertExportParams,
    private readonly boards: BoardItem[],
    private readonly folder: OutputFolder,
    private readonly ctx: TaskContext,
  ) {
    // Two boards with both extra passes make 2 × 3 = 6 steps.
    this.progressTotal = boards.length * (1 + (params.superRes ? 1 : 0) + (params.compress ? 1 : 0));
  }

  render(session: ConvertSession, bleed: BleedSpec): Promise<FileFailure[]> {
    // Replaces a missing quality, but not a quality of 0.
    const jpgQuality = this.params.jpgQuality ?? DEFAULT_JPG_QUALITY;
    // It becomes part of a path, and may come from another machine.
    const format = this.params.format === "jpg" ? "jpg" : "png";

    this.ctx.completed(0, this.boards.length);
    this.ctx.progress(0, this.progressTotal, "导出中…");
    return this.pass("导出", this.boards, async (board, index) => {
      const { name } = board;
      // The index is the place in the selection, so a board that fails leaves a gap in the
      // numbers.
      const stem = boardOutputStem(this.params, session, { filename: name, index });
      const outputName = this.folder.claim(stem, `.${format}`);
      const encoding: Encoding = { format, jpgQuality, background: colorOf(board) };
      await this.folder.write(outputName, await renderBoard(board, session.target, bleed, encoding));
      // Reached after the write has succeeded; a board that throws earlier gets no entry.
      this.files.push({ name, outputName, encoding });
    });
  }

  async enlarge(options: ConvertSuperResOptions) {
    // Stands outside the pass, so a missing model or unsupported scale rejects the task instead of
    // counting as a failure per file. The rendered files stay.
    assertCanEnlarge(options);
    const [superResSucceeded, superResFailed] = await this.rewrite("放大", async (bytes, encoding) => {
      // Comes before the costly step, and an error here counts against this file alone.
      this.folder.assertRoom();
      return upscalePicture(bytes, options, encoding, () => this.ctx.isCancelled());
    });
    return { superResSucceeded, superResFailed };
  }

  async compress(options: ConvertCompressOptions) {
    const [compressSucceeded, compressFailed] = await this.rewrite("压缩", (bytes, encoding) =>
      compressPicture(bytes, options, encoding, () => this.ctx.isCancelled()),
    );
    return { compressSucceeded, compressFailed };
  }

  writtenPaths(): string[] {
    return this.files.map(({ outputName }) => this.folder.pathOf(outputName));
  }

  /** A file whose change fails stays as it was. */
  private async rewrite(
    verb: string,
    change: (bytes: Buffer, encoding: Encoding) => Promise<Buffer>,
  ): Promise<[succeeded: number, failed: number]> {
    const failed = await this.pass(verb, this.files, async ({ outputName, encoding }) => {
      const bytes = await readFile(this.folder.pathOf(outputName));
      const changed = await change(bytes, encoding);
      // Compares the buffers by identity: a change that hands back the one it was given saves the
      // write.
      if (changed !== bytes) await this.folder.write(outputName, changed);
    });
    if (failed[0]) this.firstFailure ??= { passError: `${failed[0].file}：${failed[0].error}` };
    // Counted over the written files: if one of two boards failed to render and the other fails
    // here, this gives 0 and 1.
    return [this.files.length - failed.length, failed.length];
  }

  private async pass<Item extends { name: string }>(
    verb: string,
    items: Item[],
    work: (item: Item, index: number) => Promise<void>,
  ): Promise<FileFailure[]> {
    const failed: FileFailure[] = [];
    for (const [index, item] of items.entries()) {
      // Outside the try, so that a cancellation ends the pass. Files written so far are kept.
      this.ctx.throwIfCancelled();
      try {
        this.folder.assertThere();
        await work(item, index);
      } catch (error) {
        // Work on a picture can itself be cancelled, which must not be listed as a failed file.
        if (error instanceof TaskCancelledError) throw error;
        logWarn("MAIN", `[convert] ${verb}失败 ${item.name}: ${errorMessage(error)}`);
        failed.push({ file: item.name, error: errorMessage(error) });
      }
      // A file is finished by the last pass only.
      const isLastPass = this.progressBefore + this.boards.length === this.progressTotal;
      // With 2 boards and 3 passes this holds at 4 + 2 = 6. Failed items count as well.
      if (isLastPass) this.ctx.completed(index + 1, this.boards.length);
      this.ctx.progress(this.progressBefore + index + 1, this.progressTotal, `${verb} ${item.name}`);
    }
    // Adds the boards and not the items, which may be fewer, so the next pass starts at its proper
    // share of the total.
    this.progressBefore += this.boards.length;
    return failed;
  }
}

function assertCanEnlarge({ scale }: ConvertSuperResOptions): void {
  const { available, reason, scales } = superResService.getCapability();
  // An empty reason is replaced by the hint too, not just a missing one.
  if (!available) throw new AppError("E_MODEL", `放大模型不可用：${reason || "请先在设置中配置放大模型"}`);
  if (!scales.includes(scale)) {
    throw new AppError("E_MODEL", `当前放大模型不支持 ${scale}×（支持：${scales.join("/")}）`);
  }
}
