import type { DatabaseTime } from "./common";

/** "import" is the home placement, where the file lies; a "reuse" placement is a database row only. */
export type PlacementOrigin = "import" | "reuse";

/** One appearance of an image in a slot (store, category, group, sequence number) under an item code. */
export interface Placement {
  id: number;
  imageId: number;
  /** A copy of the image's archive name, because the placement outlives the image. */
  imageName: string;
  storeId: number;
  categoryId: number;
  groupId: number;
  seq: number;
  /** The item code, and the base name of files exported through this placement. Never changes. */
  code: string;
  origin: PlacementOrigin;
  createdAt: DatabaseTime;
}

/** A placement with the names of its slot, each "" when that entity no longer exists. */
export interface NamedPlacement extends Placement {
  storeName: string;
  categoryName: string;
  groupName: string;
}

/** The user may confirm a "warn" (the target holds a similar image); nothing lifts a "block". */
export type ReuseVerdict = "allow" | "block" | "warn";

export interface ReusePrecheckItem {
  imageId: number;
  verdict: ReuseVerdict;
  /** The sentence shown to the user for "block" and "warn". */
  reason?: string;
}

export interface ReusePrecheckResult {
  /** In the order of the image ids asked for. */
  items: ReusePrecheckItem[];
  allowedCount: number;
  blockedCount: number;
  warnCount: number;
}

export interface ReuseResult {
  created: number;
  /** Images that are gone, or already placed in the target store or category, at the time of the reuse. */
  skipped: number;
  /** The new item codes, in the order of creation. */
  codes: string[];
}
