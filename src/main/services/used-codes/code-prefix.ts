import type { ArchiveHierarchy } from "@main/services/ingest";
import { namingService } from "@main/services/naming";
import { SEQ_DIGITS } from "@shared/constants";

/** All that an item code of the group has before its number, such as "A_T_DOG_". */
export function codePrefixOf({ store, category, group }: ArchiveHierarchy): string {
  const codes = { storeCode: store.code, categoryCode: category.code, groupCode: group.code };
  return namingService.build({ ...codes, seq: 0 }).slice(0, -SEQ_DIGITS);
}

export function splitItemCode(name: string): { prefix: string; seq: number } | null {
  const parsed = namingService.parse(name);
  return parsed && { prefix: name.slice(0, -SEQ_DIGITS), seq: parsed.seq };
}
