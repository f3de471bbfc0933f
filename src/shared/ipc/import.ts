import type {
  ImportFilesParams,
  ImportParams,
  ScanFolderResult,
  ScannedCsv,
  StageResult,
} from "@shared/types";
import type { Nothing } from "./results";

export interface ImportChannels {
  /**
   * With `firstSubdirFallback`, a folder without images is replaced by its first subfolder that has some. With
   * `anySize`, images count that are too large for the library.
   */
  "import:scan-folder": {
    args: [{ folder: string; firstSubdirFallback?: boolean; anySize?: boolean }];
    result: ScanFolderResult;
  };
  /** Files and folders mixed; folders are scanned as above. */
  "import:scan-dropped": {
    args: [{ paths: string[]; firstSubdirFallback?: boolean; anySize?: boolean }];
    result: ScanFolderResult;
  };
  "import:read-csv": { args: [{ paths: string[] }]; result: ScannedCsv[] };
  /**
   * With `hold`, the folder is not swept when idle: it stays until it is cleaned up or the application ends.
   * With `anySize`, images count that are too large for the library.
   */
  "import:stage-files": {
    args: [{ filePaths: string[]; hold?: boolean; anySize?: boolean }];
    result: StageResult;
  };
  /** Deletes a staging folder; any other folder is refused. */
  "import:cleanup-stage": { args: [{ dir: string }]; result: Nothing };
  "import:run": { args: [ImportParams]; result: { taskId: string } };
  /** Reads this machine's own files where they lie. It fails when one of them is not there any more. */
  "import:run-files": { args: [ImportFilesParams]; result: { taskId: string } };
  /** Creates the staging folder into which a partner uploads before "import:run". */
  "import:upload-begin": { args: []; result: { stageDir: string } };
}
