// The staging folders of this run, and who still needs them.

import { mkdir, rm } from "node:fs/promises";
import { basename, dirname, resolve } from "node:path";
import { logInfo, logWarn } from "@main/services/logger";
import { AppError, errorMessage } from "@shared/errors";
import { isValidStageDir, pickStageDir } from "./paths";

interface Session {
  lastActiveAt: number;
  /** By staged name, the names of the sources that were renamed without their sender's knowledge. */
  readonly sourceNames: Map<string, string>;
  /** By staged name, the files on this machine from which the copies were made. */
  readonly originals: Map<string, string>;
  /** All the files of the batch, also those that stayed behind in an earlier staging folder. */
  readonly batchPaths: Set<string>;
  /** The sweeper's removal, once it has begun. */
  removal?: Promise<void>;
}

const sessions = new Map<string, Session>();
const holds = new Set<{ dir: string }>();

export async function beginStageSession(): Promise<string> {
  const dir = pickStageDir();
  await openSession(dir);
  return dir;
}

/** Before a partner's next file is written: its session may have been swept while the upload was paused. */
export async function resumeStageSession(dir: string): Promise<void> {
  if (!isValidStageDir(dir)) throw new AppError("E_INVALID_STAGE_DIR", "临时文件夹已失效，请重新选择图片");
  await openSession(dir);
}

/** Any other folder than a staging folder of this run is left alone. */
export function touchStageSession(dir: string): void {
  const session = sessions.get(resolve(dir));
  if (session) session.lastActiveAt = Date.now();
}

/**
 * Keeps the sweeper away from a folder for as long as a task, an open board or a held result uses it.
 * Returns the function that lets go, from which on the folder's idle time counts.
 */
export function holdStageDir(dir: string): () => void {
  const hold = { dir: resolve(dir) };
  holds.add(hold);
  return () => {
    if (holds.delete(hold)) touchStageSession(dir);
  };
}

/** The name under which the sender of a staged file knows it, where that may differ from the staged one. */
export function sourceNameOf(stagedPath: string): string | undefined {
  return sessions.get(resolve(dirname(stagedPath)))?.sourceNames.get(basename(stagedPath));
}

/** Frees the space of a copy that has served. In any other folder than a staging folder the file stays. */
export async function discardCopy(path: string): Promise<void> {
  if (sessions.has(resolve(dirname(path)))) await rm(path, { force: true }).catch(() => {});
}

export function noteSourceName(stagedPath: string, sourceName: string): void {
  sessions.get(resolve(dirname(stagedPath)))?.sourceNames.set(basename(stagedPath), sourceName);
}

/** The user's own file behind a staged copy, which no export may overwrite. */
export function originalOf(stagedPath: string): string | undefined {
  return sessions.get(resolve(dirname(stagedPath)))?.originals.get(basename(stagedPath));
}

/** The files of the batches from which these were staged, whether or not they have come this far. */
export function batchPathsBehind(stagedPaths: readonly string[]): string[] {
  const dirs = new Set(stagedPaths.map((path) => resolve(dirname(path))));
  return [...dirs].flatMap((dir) => [...(sessions.get(dir)?.batchPaths ?? [])]);
}

export async function cleanupStage(dir: string): Promise<void> {
  if (!isValidStageDir(dir)) throw new AppError("E_INVALID_STAGE_DIR", "不是本程序的临时文件夹，未删除");
  // The resolved path is the one that was judged: the system takes a ".." behind a link elsewhere.
  await rm(resolve(dir), { recursive: true, force: true });
  sessions.delete(resolve(dir));
  for (const hold of holds) if (hold.dir === resolve(dir)) holds.delete(hold);
  logInfo("MAIN", `[import] staging 目录已清理: ${dir}`);
}

/** Creates the folder unless it is there, and counts that as activity. */
export async function openSession(dir: string): Promise<Session> {
  const path = resolve(dir);
  touchStageSession(path);
  await sessions.get(path)?.removal;
  await mkdir(path, { recursive: true });

  const session: Session = sessions.get(path) ?? {
    lastActiveAt: Date.now(),
    sourceNames: new Map(),
    originals: new Map(),
    batchPaths: new Set<string>(),
  };
  sessions.set(path, session);
  return session;
}

/** Removes the folders that nobody holds and that were last active before the given time. */
export async function sweepSessions(activeBefore: number): Promise<number> {
  let removed = 0;
  for (const [dir, session] of sessions) {
    if (session.lastActiveAt >= activeBefore || isHeld(dir)) continue;
    session.removal = removeSession(dir);
    await session.removal;
    if (sessions.get(dir) !== session) removed++;
  }
  return removed;
}

export function isHeld(dir: string): boolean {
  return [...holds].some((hold) => hold.dir === dir);
}

/** After a failure the session stays, so that the next pass tries again. */
async function removeSession(dir: string): Promise<void> {
  try {
    await rm(dir, { recursive: true, force: true });
    sessions.delete(dir);
    logInfo("MAIN", `[import] 清扫闲置上传会话: ${dir}`);
  } catch (error) {
    logWarn("MAIN", `[import] 清扫上传会话失败 ${dir}: ${errorMessage(error)}`);
  }
}
