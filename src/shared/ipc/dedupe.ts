import type {
  DedupeDetailsParams,
  DedupeExportParams,
  DedupeParams,
  DedupeResult,
  DedupeResultV2,
  IsoTime,
} from "@shared/types";
import type { Nothing } from "./results";

export interface DedupeChannels {
  "dedupe:run": { args: [DedupeParams]; result: { taskId: string } };
  "dedupe:result": { args: []; result: DedupeResult | null };
  /** Of the run that `scannedAt` names, or of the last one. */
  "dedupe:result-v2": { args: [{ scannedAt?: IsoTime }?]; result: DedupeResultV2 | null };
  /** The same. It can be neither reviewed nor exported afterwards. */
  "dedupe:clear-result": { args: [{ scannedAt?: IsoTime }?]; result: Nothing };
  "dedupe:export": {
    args: [DedupeExportParams];
    result: { exported: number; files: string[]; outputDir: string; paths?: string[] };
  };
  "dedupe:export-details": { args: [DedupeDetailsParams]; result: { filePath: string; rows: number } };
  "dedupe:thumb": { args: [{ path: string }]; result: string };
  /** Data URIs by path. */
  "dedupe:thumb-batch": { args: [{ paths: string[] }]; result: Record<string, string> };
}
