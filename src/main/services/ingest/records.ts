import type { ImageMeta } from "@shared/types";

export interface IngestImageInput extends Nullable<ImageMeta> {
  storeId: number;
  categoryId: number;
  groupId: number;
  seq: number;
  /** The item code. */
  name: string;
  originalFilename: string;
  /** Relative to the library root, with the platform's separators. */
  filePath: string;
  hash: string;
  /** 0 when unknown. */
  width: number;
  height: number;
  format: string;
  sizeBytes: number;
  /** Local time. Without it the row gets the database's UTC time. */
  importedAt?: string;
}

export type ImageContent = Pick<IngestImageInput, "hash" | "width" | "height" | "format" | "sizeBytes">;

type Nullable<T> = { [Field in keyof T]: T[Field] | null };

export interface ArchiveHierarchy {
  store: { id: number; code: string };
  category: { id: number; code: string };
  group: { id: number; code: string | null; name: string };
}

export interface SlotOccupant {
  image_id: number;
  status: "active" | "orphan";
  alive: 0 | 1;
}

export interface ImageFileRow {
  id: number;
  store_id: number;
  category_id: number;
  name: string;
  file_path: string;
  file_hash: string;
  size_bytes: number;
}

export interface ImageLiteRow extends ImageFileRow {
  group_id: number;
  seq: number;
  original_filename: string;
}

export interface PendingVectorRow {
  id: number;
  name: string;
  file_path: string;
}

export interface StoreCategoryPair {
  store_code: string;
  category_code: string;
  store_name: string;
  category_name: string;
  /** Of one of their images. */
  file_path: string;
}

export interface EntityCode {
  id: number;
  code: string;
}
