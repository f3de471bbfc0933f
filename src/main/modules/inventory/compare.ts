import { basename } from "node:path";
import { forEachInSlices } from "@main/lib/time-slice";
import { type ImageLiteRow, ingestRepository } from "@main/services/ingest";
import { isSkippedName, splitLibraryPath } from "@main/services/library";
import type { TaskContext } from "@main/services/task";
import type { SyncReport } from "@shared/types";
import { type FoundFile, findDoubtful, readFiles } from "./contents";
import { itemCodeOfFile } from "./item-code";
import type { DiskContents } from "./walk";

/** Comparing a record takes far less time than the event that reports it. */
const RECORDS_PER_REPORT = 500;

export type Differences = Pick<SyncReport, "missing" | "moved" | "unregistered" | "copies" | "nonStandard">;

/** A design that somebody has worked on where it lies. */
export interface EditedDesign {
  record: ImageLiteRow;
  file: FoundFile & { hash: string };
}

interface Comparison extends Differences {
  edited: EditedDesign[];
  /** The records at whose paths lies nothing, or another design. */
  away: Set<number>;
}

interface Unmatched {
  /** Those whose picture is not at their path, in the order of their ids. */
  records: ImageLiteRow[];
  /** By path, those of which it is not known whose picture they hold. */
  files: Map<string, FoundFile>;
  /** Of the files that cannot be read. Any of them may be the picture of a record with its size. */
  unreadSizes: Set<number>;
}

/**
 * A record belongs to its picture and not to a path: when files were renamed in a row, each record follows
 * its own. Only a picture that no record knows counts as edited, and stays with the record of its path.
 */
export async function compareWithDisk(
  root: string,
  records: ImageLiteRow[],
  disk: DiskContents,
  ctx: TaskContext,
): Promise<Comparison> {
  const unmatched = await findUnmatched(root, records, disk, ctx);
  const { files, unreadSizes } = unmatched;
  const fileByHash = new Map<string, FoundFile>();
  const fileByStem = new Map<string, FoundFile>();
  await forEachInSlices(files.values(), (file) => {
    if (file.hash) fileByHash.set(file.hash, file);
    fileByStem.set(stemOf(file.relPath), file);
  });

  /** An editor may have saved a PNG as a JPG, and the seller removed the PNG. */
  function findInOtherFormat(filePath: string): FoundFile | undefined {
    const file = fileByStem.get(stemOf(filePath));
    return file && files.has(file.relPath) && !ingestRepository.findByPath(file.relPath) ? file : undefined;
  }

  const differences: Differences = { missing: [], moved: [], unregistered: [], copies: [], nonStandard: [] };
  const edited: EditedDesign[] = [];
  /** By their new content, the names of the edited designs: no record has it yet. */
  const editedInto = new Map<string, string>();
  const away = new Set<number>();
  const total = unmatched.records.length;
  let done = 0;
  await forEachInSlices(unmatched.records, (record) => {
    ctx.throwIfCancelled();
    if (++done % RECORDS_PER_REPORT === 0) ctx.progress(done, total, "核对图库记录…");
    const { id: imageId, name, file_path, file_hash } = record;
    const file = fileByHash.get(file_hash);
    const inPlace = files.get(file_path) ?? findInOtherFormat(file_path);
    if (!file && isUnknownPicture(inPlace) && !editedInto.has(inPlace.hash)) {
      edited.push({ record, file: inPlace });
      editedInto.set(inPlace.hash, name);
      files.delete(inPlace.relPath);
      return;
    }
    away.add(imageId);
    if (file) {
      differences.moved.push({ imageId, name, oldRelPath: file_path, newRelPath: file.relPath });
      files.delete(file.relPath);
    } else if (!unreadSizes.has(record.size_bytes)) {
      differences.missing.push({ imageId, name, filePath: file_path });
    }
  });

  await forEachInSlices(files.values(), (file) => {
    ctx.throwIfCancelled();
    reportFile(file, editedInto, differences);
  });
  ctx.progress(total, total, "盘点完成");
  return { ...differences, edited, away };
}

async function findUnmatched(
  root: string,
  records: ImageLiteRow[],
  disk: DiskContents,
  ctx: TaskContext,
): Promise<Unmatched> {
  const { presentRecords, absentRecords, strayPaths } = await matchByPath(records, disk);
  const doubtful = await findDoubtful(root, records, presentRecords, ctx);
  const paths = [...doubtful.map(({ file_path }) => file_path), ...strayPaths];
  const files = new Map<string, FoundFile>();
  const unreadSizes = new Set<number>();
  for (const file of await readFiles(root, paths, ctx)) {
    files.set(file.relPath, file);
    if (!file.hash) unreadSizes.add(file.sizeBytes);
  }

  const displaced = doubtful.filter(({ file_path, file_hash }) => {
    const hash = files.get(file_path)?.hash;
    // Of a file that cannot be read nothing is known, and its record stands.
    const isElsewhere = Boolean(hash) && hash !== file_hash;
    if (!isElsewhere) files.delete(file_path);
    return isElsewhere;
  });
  return { records: [...absentRecords, ...displaced].sort((a, b) => a.id - b.id), files, unreadSizes };
}

async function matchByPath(records: ImageLiteRow[], { files, unseen }: DiskContents) {
  const recordedPaths = new Set<string>();
  const presentRecords: ImageLiteRow[] = [];
  const absentRecords: ImageLiteRow[] = [];
  await forEachInSlices(records, (record) => {
    recordedPaths.add(record.file_path);
    if (files.has(record.file_path)) presentRecords.push(record);
    else if (!isUnseen(unseen, record.file_path)) absentRecords.push(record);
  });

  const strayPaths: string[] = [];
  await forEachInSlices(files, (relPath) => recordedPaths.has(relPath) || strayPaths.push(relPath));
  return { presentRecords, absentRecords, strayPaths };
}

/** Whether the walk has passed the path over, so that nothing is known of it. */
function isUnseen(places: Set<string>, relPath: string): boolean {
  return splitLibraryPath(relPath).some(
    (name, index, segments) => isSkippedName(name) || places.has(segments.slice(0, index + 1).join("/")),
  );
}

function stemOf(relPath: string): string {
  return relPath.replace(/\.[^./]*$/, "");
}

function isUnknownPicture(file: FoundFile | undefined): file is EditedDesign["file"] {
  return Boolean(file?.hash) && !ingestRepository.findByHash(file?.hash ?? "");
}

function reportFile(
  { relPath, sizeBytes, hash }: FoundFile,
  editedInto: ReadonlyMap<string, string>,
  differences: Differences,
): void {
  const original = hash && (editedInto.get(hash) ?? ingestRepository.findByHash(hash)?.name);
  const parsed = itemCodeOfFile(relPath);
  if (original) differences.copies.push({ relPath, name: original });
  else if (parsed) {
    differences.unregistered.push({ relPath, filename: basename(relPath), sizeBytes, parsed });
  } else differences.nonStandard.push(relPath);
}
