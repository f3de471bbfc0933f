import type { FileFailure, IsoTime } from "./common";

/**
 * "self" compares the new images among themselves. "gallery" compares each with the archive: all
 * categories of the target store, and the target category of every other store.
 */
export type DedupeMode = "self" | "gallery";

export interface DedupeParams {
  folder: string;
  mode: DedupeMode;
  /** The target; both are required in "gallery" mode. */
  storeId?: number;
  categoryId?: number;
}

/** What both forms of a run's result have. */
interface DedupeOutcome {
  mode: DedupeMode;
  /** Image files found in the folder. */
  total: number;
  /** The compared images from which the review starts: all but the groups and copies that a hash has settled. */
  available: DedupeFile[];
  /** Images that could not be compared. They are not exported, unless a group that a hash found keeps them. */
  failed: FileFailure[];
  scannedAt: IsoTime;
}

export interface DedupeFile {
  /** The file's name. */
  file: string;
  path: string;
}

/** The result in the group model that the review screens work on. */
export interface DedupeResultV2 extends DedupeOutcome {
  /** Exact groups first, then those by perceptual hash, by embedding and against the gallery. */
  groups: DuplicateGroup[];
  /** The stages reached, in order. */
  stages: DedupeStageStats[];
  /** Groups that need no person: "EXACT" and "NEAR_DUPLICATE". */
  autoProcessed: number;
  /** The other groups. */
  needsReview: number;
  /** Present when the run first had to rebuild the library's vectors for a changed model. */
  specUpgraded?: { rebuilt: number; failed: number };
  /** Archived images without a vector, with which no new one was compared except by its content. Absent if none. */
  uncompared?: number;
  /** These three are always empty; they keep the shape of `DedupeResult`. */
  blocked: DedupeHitGroup[];
  review: DedupeHitGroup[];
  selfDup: DedupeSelfGroup[];
}

export type DedupeStage =
  | "SCANNING"
  | "HASHING"
  | "PERCEPTUAL_HASH"
  | "EMBEDDING"
  | "SELF_CLUSTER"
  | "GALLERY_MATCH"
  | "BUILDING_RESULT"
  | "COMPLETED";

export interface DedupeStageStats {
  stage: DedupeStage;
  /** Files or groups handled in the stage. */
  count: number;
  durationMs: number;
}

export type DuplicateType =
  /** Equal content hashes. */
  | "EXACT"
  /** Hashes within the near threshold or a similarity at the hard one, and all have the kept file's pixels. */
  | "NEAR_DUPLICATE"
  /** A similarity between the gray and the hard threshold, or closer members whose pixels differ. */
  | "VISUAL_SIMILAR"
  /** A new image whose similarity to an archived one reaches the gray threshold. */
  | "GALLERY_CONFLICT";

/** "ACCEPTED" once every item is kept or excluded. The pages derive it; groups arrive as "PENDING". */
export type GroupStatus = "PENDING" | "ACCEPTED";

/** "SKIP" is reserved and counts as "PENDING". */
export type ItemDecision = "KEEP" | "EXCLUDE" | "PENDING" | "SKIP";

export interface DuplicateGroup {
  /** Unique within the result. */
  id: string;
  type: DuplicateType;
  status: GroupStatus;
  /** Two or more; a gallery conflict has only the new image. */
  items: DuplicateItem[];
  maxSimilarity?: number;
  /** A gallery conflict has none. */
  recommendation?: KeepRecommendation;
  source?: GroupSource;
  /** For a gallery conflict: of the archived images that reach the gray threshold the closest, most similar first. */
  galleryHits?: DedupeHit[];
  /** How many reach it, listed or not. */
  hitCount?: number;
}

export interface DuplicateItem {
  /** Unique within the result. */
  id: string;
  path: string;
  filename: string;
  /** Width, height and file size (in bytes) are 0 when the image could not be read. */
  width: number;
  height: number;
  fileSize: number;
  /** In an exact group. */
  sha256?: string;
  /** In a group found by perceptual hash. */
  phash?: string;
  /** Reserved. */
  embeddingId?: number;
  /** To the closest other member, or to the best archive hit, 0 to 1. */
  similarity?: number;
  /**
   * Arrives as "PENDING", and the pages keep their own decisions. Only in a "VISUAL_SIMILAR" group do the
   * confirmed copies of another member, by their bytes or their pixels, arrive as "EXCLUDE".
   */
  decision: ItemDecision;
  /** In a gallery conflict: the keep score from resolution and file size, 0 to 1. */
  recommendationScore?: number;
  /** Reserved. */
  recommendationReasons?: string[];
}

export interface KeepRecommendation {
  keepItemId: string;
  /** In the words shown to the user. */
  reason: string[];
  /** 0 to 1, growing with the lead over the second-best keep score. */
  confidence: number;
}

export interface GroupSource {
  type: "SELF" | "GALLERY";
  /** The run's target, for "GALLERY". */
  storeId?: number;
  categoryId?: number;
}

/** An archived image that a new image resembles. Store and category are those of its home placement. */
export interface DedupeHit {
  imageId: number;
  name: string;
  thumbPath: string;
  similarity: number;
  storeId: number;
  categoryId: number;
  storeName: string;
  categoryName: string;
}

/** The older, flat form of the same run's result. It is also the result of the task. */
export interface DedupeResult extends DedupeOutcome {
  blocked: DedupeHitGroup[];
  review: DedupeHitGroup[];
  /** The embedding groups of "self" mode only. */
  selfDup: DedupeSelfGroup[];
}

/** A new image with its archive hits. */
export interface DedupeHitGroup extends DedupeFile {
  /** "block" when a hit in the target store reaches the hard threshold. */
  verdict: "block" | "review";
  /** The closest ones, most similar first. */
  hits: DedupeHit[];
  /** How many there are in all. The verdict is that of all of them. */
  hitCount: number;
}

export interface DedupeSelfGroup {
  /** File names; the page proposes to keep the first. */
  files: string[];
  maxSimilarity: number;
}

interface DedupeExportTarget {
  outputDir: string;
  /** Of the result that was reviewed; by default the last one. The export is refused once it is cleared. */
  scannedAt?: IsoTime;
}

/** Copies the available images and the group members of a result into a folder. */
export interface DedupeExportParams extends DedupeExportTarget {
  /** File names to leave out. */
  exclude: string[];
}

/** Writes a result as a CSV file into a folder. */
export interface DedupeDetailsParams extends DedupeExportTarget {
  /** Without them every item reads as it arrived. */
  decisions?: ReviewDecisions;
}

/** By item id. */
export type GroupDecisions = Record<string, ItemDecision>;

/** By group id. */
export type ReviewDecisions = Record<string, GroupDecisions>;

/** The review screens show the list of groups, or one group at a time. */
export type ReviewMode = "list" | "fullscreen";

export interface ReviewFilter {
  type: DuplicateType | "ALL";
  status: GroupStatus | "ALL";
  /** Hides the "EXACT" and "NEAR_DUPLICATE" groups. */
  hideAutoProcessed: boolean;
}
