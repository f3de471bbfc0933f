import { parse } from "node:path";
import { namingService } from "@main/services/naming";
import type { ParsedName } from "@shared/types";

/** Earlier versions added it when they restored a file whose place was taken. */
const LEGACY_RESTORE_SUFFIX = /-restored-\d+-\d+$/;

/** The item code in the name of a file that has no record. */
export function itemCodeOfFile(path: string): ParsedName | null {
  return namingService.parse(parse(path).name.replace(LEGACY_RESTORE_SUFFIX, ""));
}
