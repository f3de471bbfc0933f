import type { ArchiveLevel } from "./archive";
import type { DatabaseTime, LocalTime } from "./common";
import type { VectorStatus } from "./image";
import type { PlacementOrigin } from "./placement";

/**
 * Filters, sort and paging of the gallery's image list. All conditions combine with AND.
 *
 * With a browse scope (`storeId`, `categoryId` or `groupId`) the list has one row per matching active
 * placement, home or reuse; without one it has one row per image, joined to its home placement.
 */
export interface ListImagesQuery {
  storeId?: number;
  categoryId?: number;
  groupId?: number;
  /** The image must carry every one of these labels. */
  labelIds?: number[];
  /** Only images without any label. */
  untagged?: boolean;
  /** True lists only taken-down images, false only listed ones, absent both. */
  unavailable?: boolean;
  facetScope?: ScopeFacet;
  /** Keywords separated by commas; any of them may occur in the image's names or metadata. */
  search?: string;
  /** Inclusive and compared as text, so a bare "YYYY-MM-DD" means from the start of that day. */
  importedFrom?: LocalTime;
  /** Inclusive and compared as text, so it needs its time of day. */
  importedTo?: LocalTime;
  /** Default "seq". */
  sortBy?: ImageSortKey;
  /** Default "asc". */
  sortOrder?: SortOrder;
  limit: number;
  offset: number;
}

/** In a scoped list "seq" is the number of the listing placement, otherwise the image's own. */
export type ImageSortKey = "seq" | "imported_at" | "name" | "width" | "height" | "size";

export type SortOrder = "asc" | "desc";

/** Narrows a list to images placed in at least one of these entities. No ids filter nothing. */
export interface ScopeFacet {
  type: ArchiveLevel;
  ids: number[];
}

/** One grid entry: an image, seen through the placement by which it is listed. */
export interface ImageListItem {
  /** The image's id. */
  id: number;
  /** The archive name, which is the home item code. */
  name: string;
  originalFilename: string;
  /** The sequence number of the home placement. */
  seq: number;
  importedAt: LocalTime;
  /** A prefix of it versions the image's URLs, so that a replaced file loads afresh. */
  fileHash: string;
  width: number;
  height: number;
  format: string;
  vectorStatus: VectorStatus;
  /** 1 when the image is taken down, 0 when it is listed. */
  unavailable: number;
  /** Where the thumbnail belongs, whether or not it exists yet; "" when that cannot be told. */
  thumbPath: string;
  /** Of the listing placement; "import" when there is none. */
  origin: PlacementOrigin;
  /** The item code of the listing placement; the archive name when there is none. */
  displayCode: string;
  placementCreatedAt: DatabaseTime | null;
}

export interface ImageSearchHit extends ImageListItem {
  /** Cosine similarity to the query image, 0 to 1. */
  similarity: number;
}

export interface ImageSearchResult {
  /** Most similar first. */
  items: ImageSearchHit[];
  /** How many images the search compared: those that pass the filters and have a vector. */
  scoped: number;
}
