// What the batch tools (super-resolution, compression, background removal) have in common.

import type { FileFailure } from "./common";

export interface BatchParams {
  /** The input images, in the order in which the outputs are numbered. */
  paths: string[];
  outputDir: string;
  /**
   * The base name of each output. "{name}" stands for the input's name without its extension, "{n}" for
   * its position in `paths` from "001".
   */
  filenameTemplate?: string;
}

export interface BatchSummary {
  /** Number of inputs. */
  total: number;
  outputDir: string;
  failed: FileFailure[];
}
