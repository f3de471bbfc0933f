import type { DatabaseTime } from "./common";

/** A custom clip shape of a store × category pair, made from an upload that is transparent in the shape. */
export interface ClipTemplate {
  id: number;
  storeId: number;
  categoryId: number;
  name: string;
  /** The uploaded PNG or SVG. */
  filePath: string;
  /** Opaque inside the shape; the export cuts the board with it. */
  maskPath: string;
  /** Dark outside the shape; the preview lays it over the image. */
  overlayPath: string;
  /** The finished size of the pair's preset. */
  width: number;
  height: number;
  createdAt: DatabaseTime;
}

export interface ConvertTemplatePickResult {
  path: string;
  /** The file name, with extension. */
  name: string;
  sizeBytes: number;
}

/** Needs either `sourcePath`, or `stageDir` with `filename`. */
export interface ConvertTemplateUploadParams {
  storeId: number;
  categoryId: number;
  sourcePath?: string;
  /** The host's folder into which a partner uploaded the file. Only the host can join the two correctly. */
  stageDir?: string;
  filename?: string;
  /** Default: the file name without its extension. */
  name?: string;
}
