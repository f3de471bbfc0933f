import { isSkippedName, splitLibraryPath } from "@main/services/library";
import { firstFreeCode } from "@shared/automatic-code";
import { AppError, errorCode } from "@shared/errors";
import { folderNameError } from "@shared/structure-names";

export function nextCodeCandidate(codesInUse: readonly string[]): string {
  const code = firstFreeCode(codesInUse);
  if (!code) throw new AppError("E_CODE_EXHAUSTED", "可用代号已用尽（A~Z、AA~ZZ 共 702 个）");
  return code;
}

/** Null when no code is given. */
export function normCode(code: string | null | undefined): string | null {
  return normText(code)?.toUpperCase() ?? null;
}

/** A code is part of folder names and of item codes that have been handed out. */
export function assertCodeUnchanged(
  entity: string,
  given: string | null | undefined,
  stored: string | null,
): void {
  if (given !== undefined && normCode(given) !== (stored || null)) {
    throw new AppError("E_PARAM", `${entity}代号创建后不可修改`);
  }
}

/** Throws what the shared rules of names find fault with. */
export function assertFaultless(fault: string | null): void {
  if (fault) throw new AppError("E_PARAM", fault);
}

/** A group's name is its folder's. In one that the inventory skips, no design could return from the trash. */
export function assertNameFitsFolder(groupName: string): void {
  const folders = splitLibraryPath(groupName);
  if (folders.some(isSkippedName)) {
    throw new AppError(
      "E_PARAM",
      `分组名称会用作文件夹名，不能以“.”开头，也不能是图库保留的名称：${groupName}`,
    );
  }
  assertFaultless(folderNameError(groupName));
}

/** An optional free text (remark, colour, text prompt) as it is stored. */
export function normText(text: string | null | undefined): string | null {
  return text?.trim() || null;
}

/** In an update an absent field keeps what is stored, while null clears it. */
export function givenOr<T>(given: T | undefined, stored: T): T {
  return given === undefined ? stored : given;
}

/** Runs a write and tells the user which field is taken when it breaks a uniqueness rule. */
export function withUniqueError<T>(entity: string, field: string, write: () => T): T {
  try {
    return write();
  } catch (error) {
    if (errorCode(error) !== "SQLITE_CONSTRAINT_UNIQUE") throw error;
    throw new AppError("E_DUPLICATE_CODE", `${entity}的${field}已存在，请换一个`);
  }
}

export function mustExist<T>(record: T | null | undefined, entity: string): T {
  if (!record) throw new AppError("E_DB_NOT_FOUND", `${entity}不存在`);
  return record;
}
