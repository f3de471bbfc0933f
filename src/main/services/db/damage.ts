import { dirname } from "node:path";
import { AppError, errorCode, errorMessage } from "@shared/errors";
import Database from "better-sqlite3";
import { mayOwnLog } from "./log-owner";

/**
 * For a database that a crash has left. Closing a writing connection folds the log into the main file, even a
 * damaged one. A reading connection never does, so both files stay as they are for whoever tries to rescue them.
 */
export function assertSound(path: string): void {
  if (!mayOwnLog(path)) {
    throw damageError("gravomi.db 被换过，gravomi.db-wal 却是上次异常退出时留下的", path);
  }
  const database = new Database(path, { readonly: true });
  try {
    // Half a second for 100,000 images. The quick check passes over indexes that miss rows.
    const finding = database.pragma("integrity_check(1)", { simple: true });
    if (finding !== "ok") throw damageError(String(finding), path);
  } catch (error) {
    throw asDamage(error, path);
  } finally {
    database.close();
  }
}

/** The error itself, unless it is SQLite's word for a damaged file. */
export function asDamage(error: unknown, path: string): unknown {
  const isDamage = /^SQLITE_(CORRUPT|NOTADB)/.test(errorCode(error));
  return isDamage ? damageError(errorMessage(error), path) : error;
}

function damageError(finding: string, path: string): AppError {
  return new AppError(
    "E_STATE",
    [
      "Gravomi 的数据库已损坏，暂时打不开。图库文件夹里的图片不受影响。",
      `1. 把数据文件夹改名保存：${dirname(path)}`,
      "2. 把备份的整个数据文件夹放到原来的位置，再打开 Gravomi。",
      "没有备份时，改名后直接打开 Gravomi：选择原来的图库文件夹，按原来的代号建好店铺、品类和分组，再用「同步盘点」找回图片。",
      `（${finding}）`,
    ].join("\n"),
  );
}
