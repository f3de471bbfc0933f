// An unplugged drive often leaves its mount point behind, as an empty folder at the library's path.

import { readdirSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import { pathExists } from "@main/lib/files";
import { patiently } from "@main/lib/patience";
import { holdsHostCopy } from "@main/services/connection-state";
import { ingestRepository } from "@main/services/ingest";
import { AppError } from "@shared/errors";
import { isSkippedName, THUMBNAILS_FOLDER } from "./file-kinds";
import { OWN_FOLDER } from "./own-folder";
import { assertRootIsFolder } from "./paths";

interface Question {
  answer: Promise<boolean>;
  soon?: Promise<boolean | undefined>;
}

/** All who wait for a root share one question: each holds one of the few threads on which Node reads files. */
const questions = new Map<string, Question>();

/**
 * Whether there is anything at the library's path. A network drive may take minutes to answer: whatever holds the
 * thread while it asks the disk comes after this.
 */
export function rootAnswers(root: string): Promise<boolean> {
  return ask(root).answer;
}

/** Undefined for a drive that gives no answer. */
export function rootAnswersSoon(root: string): Promise<boolean | undefined> {
  const question = ask(root);
  question.soon ??= patiently(question.answer);
  return question.soon;
}

function ask(root: string): Question {
  const pending = questions.get(root);
  if (pending) return pending;
  const question = { answer: pathExists(root).finally(() => questions.delete(root)) };
  questions.set(root, question);
  return question;
}

export function assertRootExists(root: string): void {
  assertRootIsFolder(root);
  if (!isLeftBehind(root)) return;
  throw new AppError(
    "E_FS_NOT_FOUND",
    `图库文件夹是空的，但图库中有图片，图库所在的磁盘可能没有连接：${root}。` +
      "请接好磁盘后重试；如果确实要使用这个空文件夹，请在「设置 → 图库 → 图库位置」中重新选择它",
  );
}

/** A drive that gives no answer counts as gone. */
export async function isRootPresent(root: string): Promise<boolean> {
  return !!(await rootAnswersSoon(root)) && !isLeftBehind(root);
}

/** For a folder that the user has just chosen: however empty, it is the library from now on. */
export async function markChosenRoot(root: string): Promise<void> {
  if (holdsNoDesigns(root)) await mkdir(join(root, OWN_FOLDER), { recursive: true });
}

/** On a partner the images are the host's, and say nothing about the folder here. */
function isLeftBehind(root: string): boolean {
  return holdsNoDesigns(root) && !holdsHostCopy() && ingestRepository.hasImages();
}

/** Our own folders don't count: a preview may have been written when the drive had just gone. */
function holdsNoDesigns(root: string): boolean {
  const names = namesIn(root);
  if (names === null || names.includes(OWN_FOLDER)) return false;
  // Earlier versions marked a chosen folder with an empty one for the thumbnails.
  if (names.includes(THUMBNAILS_FOLDER) && namesIn(join(root, THUMBNAILS_FOLDER))?.length === 0) return false;
  return names.every(isSkippedName);
}

/** Null when the folder cannot be read. A library's root holds a few names: one for each shop. */
function namesIn(path: string): string[] | null {
  try {
    return readdirSync(path);
  } catch {
    return null;
  }
}
