import { isRecord } from "@shared/is-record";
import type { RiskEntry } from "@shared/types";
import { overrulesSwitch } from "../library/rules";
import type { ParsedRiskRecord } from "./record";

/** Only of our own exports, and only for a new entry: no package switches off what the library holds. */
export function exportedSwitchesOf({ raw }: ParsedRiskRecord) {
  if (!isRecord(raw) || !("gravomiId" in raw)) return {};
  return { enabled: raw.enabled !== false, demoted: raw.demoted === true };
}

/** Whether the record turns an entry of the same picture on again that is switched off. */
export function switchesOn(record: ParsedRiskRecord, entry: RiskEntry): boolean {
  return overrulesSwitch(entry, record) && exportedSwitchesOf(record).enabled !== false;
}
