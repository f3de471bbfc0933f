// SQLite's log does not say to which database file it belongs. After a crash it lies in the folder, and when a
// backup is put over the main file, SQLite mixes the two without a word. So the main file carries a number, which
// a second file repeats for as long as there may be a log.

import { randomInt } from "node:crypto";
import { closeSync, openSync, readFileSync, readSync, rmSync, writeFileSync } from "node:fs";
import type Database from "better-sqlite3";

/** Where the file format keeps `user_version`. */
const NUMBER_OFFSET = 60;

/** False only when the main file has certainly been exchanged since the log was begun. Comes before the opening. */
export function mayOwnLog(path: string): boolean {
  const number = numberOfLog(path);
  return number === null || number === numberOfMainFile(path);
}

/** Comes before the first write. A crash at any point leaves a pair that matches, or no second file. */
export function claimLog(database: Database.Database): void {
  const path = database.name;
  // Asked of SQLite: to open and close its file would end the locks that keep other programs from removing the log.
  if (numberOfLog(path) === database.pragma("user_version", { simple: true })) return;
  disclaimLog(path);
  const number = randomInt(1, 2 ** 31);
  database.pragma(`user_version = ${number}`);
  // While another program reads the file, the number stays in the log.
  const isWritten = database.pragma("wal_checkpoint(TRUNCATE)", { simple: true }) === 0;
  if (isWritten) writeFileSync(secondFile(path), String(number));
}

/** For an orderly end, which leaves no log. */
export function disclaimLog(path: string): void {
  rmSync(secondFile(path), { force: true });
}

function secondFile(path: string): string {
  return `${path}-owner`;
}

function numberOfLog(path: string): number | null {
  try {
    return Number(readFileSync(secondFile(path), "utf8")) || null;
  } catch {
    return null;
  }
}

function numberOfMainFile(path: string): number {
  const bytes = Buffer.alloc(4);
  const file = openSync(path, "r");
  try {
    readSync(file, bytes, 0, bytes.length, NUMBER_OFFSET);
  } finally {
    closeSync(file);
  }
  return bytes.readInt32BE();
}
