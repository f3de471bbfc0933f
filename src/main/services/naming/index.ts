import { SEQ_DIGITS } from "@shared/constants";
import type { ParsedName } from "@shared/types";

const ITEM_CODE = new RegExp(`^([A-Z]{1,3})_([A-Z]{1,3})(?:_([A-Z0-9]+))?_([0-9]{${SEQ_DIGITS}})$`);

interface ItemCodeParts extends Omit<ParsedName, "groupCode"> {
  /** The empty text counts as no code. */
  groupCode?: string | null;
}

/** Item codes: "A_T_DOG_000001", or "A_T_000001" for a group without a code. */
class NamingService {
  /** Writes whatever it is given, also codes that `parse` would refuse. */
  build({ storeCode, categoryCode, groupCode, seq }: ItemCodeParts): string {
    const codes = groupCode ? [storeCode, categoryCode, groupCode] : [storeCode, categoryCode];
    return [...codes, String(seq).padStart(SEQ_DIGITS, "0")].join("_");
  }

  /** `name` is a file name without its extension. */
  parse(name: string): ParsedName | null {
    const [, storeCode, categoryCode, groupCode = null, digits] = ITEM_CODE.exec(name) ?? [];
    return storeCode && categoryCode ? { storeCode, categoryCode, groupCode, seq: Number(digits) } : null;
  }
}

export const namingService = new NamingService();
