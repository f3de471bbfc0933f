// Some codes leave no file in the library: those of reuses, and those of designs that were purged from the
// trash. The library keeps the last number of each of their groups in a file of its own.

import { readFileSync } from "node:fs";
import { writeFileAtomicallySync } from "@main/lib/files";
import { storedRecord } from "@main/lib/stored-json";
import { connectionState, holdsHostCopy } from "@main/services/connection-state";
import { type ArchiveHierarchy, ingestRepository } from "@main/services/ingest";
import { assertRootExists, entryAt, libraryService, ownLibraryFile } from "@main/services/library";
import { logWarn } from "@main/services/logger";
import { leavesRoom } from "@main/services/seq";
import { errorMessage } from "@shared/errors";
import { codePrefixOf, splitItemCode } from "./code-prefix";

export function highestFilelessSeq(root: string, target: ArchiveHierarchy): number {
  return seqIn(readCounts(pathIn(root)), codePrefixOf(target));
}

/**
 * Comes at every end, since an older database may be put back before the next start, and a file have been deleted
 * by hand. And at every start: the program may have been killed, or the library's drive away when a design was reused.
 */
export async function rememberLastCodes(): Promise<void> {
  if (!libraryService.isConfigured()) return;
  try {
    await libraryService.existingRoot();
    // Only now: while a slow drive wakes up, this machine may connect to a host.
    if (holdsHostCopy() || connectionState.libraryOpenOn !== null) return;
    rememberFilelessCodes(await ingestRepository.listLastCodes());
  } catch (error) {
    logWarn("MAIN", `[library] 已用编号未能记录，下次启动重试: ${errorMessage(error)}`);
  }
}

/** Anything but an item code is passed over. */
export function rememberFilelessCodes(itemCodes: readonly string[]): void {
  if (itemCodes.length === 0 || !libraryService.isConfigured()) return;
  const path = pathIn(libraryService.root());
  try {
    assertRootExists(libraryService.root());
    const counts = readCounts(path);
    const known = JSON.stringify(counts);
    for (const itemCode of itemCodes) {
      const { prefix, seq } = splitItemCode(itemCode) ?? {};
      if (prefix && seq && leavesRoom(seq)) counts[prefix] = Math.max(seq, seqIn(counts, prefix));
    }
    if (JSON.stringify(counts) !== known) writeFileAtomicallySync(path, JSON.stringify(counts));
  } catch (error) {
    logWarn("MAIN", `[library] 编号记录写入失败 ${path}: ${errorMessage(error)}`);
  }
}

/** Fails while another program holds the file: read as empty, it would be overwritten. */
function readCounts(path: string): Record<string, unknown> {
  return storedRecord(entryAt(path) ? readFileSync(path, "utf8") : null) ?? {};
}

function seqIn(counts: Record<string, unknown>, prefix: string): number {
  const seq = counts[prefix];
  return Number.isInteger(seq) && leavesRoom(Number(seq)) ? Number(seq) : 0;
}

function pathIn(root: string): string {
  return ownLibraryFile(root, "used-codes.json");
}
