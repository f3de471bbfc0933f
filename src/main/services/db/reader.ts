import { createRequire } from "node:module";
import { ThreadPool } from "@main/lib/thread-pool";
import { getLoadablePath } from "sqlite-vec";
import threadSource from "./reader-thread.cjs?raw";

export interface ReadRequest {
  driverPath: string;
  /** Of sqlite-vec. */
  extensionPath: string;
  databasePath: string;
  sql: string;
  params: object;
  shape: "record" | "value";
}

type Answer = { rows: unknown[] } | { message: string; code?: string };

/** A page opens with several requests at once. */
const MAX_THREADS = 2;
/** Starting one takes longer than most answers, and people pause between two clicks. */
const IDLE_LIFE_MS = 5 * 60_000;

const threads = new ThreadPool<ReadRequest, Answer>(threadSource, MAX_THREADS, IDLE_LIFE_MS);

export async function readAside(
  request: Omit<ReadRequest, "driverPath" | "extensionPath">,
): Promise<unknown[]> {
  const driverPath = createRequire(import.meta.url).resolve("better-sqlite3");
  const answer = await threads.ask({ ...request, driverPath, extensionPath: getLoadablePath() });
  if ("rows" in answer) return answer.rows;
  throw Object.assign(new Error(answer.message), { code: answer.code });
}
