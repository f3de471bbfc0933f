import type { DatabaseTime, LibraryPath, LocalTime } from "./common";
import type { ImageLabel } from "./label";
import type { NamedPlacement } from "./placement";

/** A "pending" image has no usable vector yet; the inventory or a rebuild fills it in. */
export type VectorStatus = "ok" | "pending";

/** One archived image. Store, category, group and `seq` are those of its home placement. */
export interface ImageRecord {
  id: number;
  storeId: number;
  categoryId: number;
  groupId: number;
  seq: number;
  /** The archive name: the home item code, without extension. Unique, never changes. */
  name: string;
  /** The file name, with extension, under which the image arrived. */
  originalFilename: string;
  filePath: LibraryPath;
  /** SHA-256 of the content in lower-case hex. Unique; changes when the file is replaced. */
  fileHash: string;
  width: number;
  height: number;
  /** In lower case, as the decoder names it: "jpeg", not "jpg". */
  format: string;
  sizeBytes: number;
  importedAt: LocalTime;
  productId: string | null;
  title: string | null;
  elementDesc: string | null;
  note: string | null;
  /** Reserved for further metadata; nothing writes it. */
  extraJson: string | null;
  vectorStatus: VectorStatus;
  /** 1 when the image is taken down ("下架"), 0 when it is listed. */
  unavailable: number;
}

export interface ImageDetail extends ImageRecord {
  storeName: string;
  categoryName: string;
  groupName: string;
  groupCode: string | null;
  /** On a partner machine a path of the host; `filePath` itself while no library root is configured. */
  absolutePath: string;
  /** "" when no proxy could be made: show `absolutePath` instead. */
  proxyPath: string;
  /** As in `ImageListItem`. */
  thumbPath: string;
  /** Ordered by name. */
  labels: ImageLabel[];
  /** The active placements: the home placement first, then by creation time. */
  placements: NamedPlacement[];
  /** The newest 100, newest first. */
  changeLogs: ImageChangeLog[];
}

/** "manual" covers editing in the gallery as well as taking down and relisting. */
export type ImageChangeSource = "manual" | "csv" | "replace";

export interface ImageChangeLog {
  id: number;
  /** What changed, in the words shown to the user. */
  summary: string;
  source: ImageChangeSource;
  createdAt: DatabaseTime;
}

/** The metadata of one image from a CSV file. An absent or empty field leaves the stored value alone. */
export interface ImageMeta {
  productId?: string;
  title?: string;
  elementDesc?: string;
  note?: string;
}
