// The three levels of the archive: a store has categories, a category has groups.

import type { BleedSpec } from "./bleed";
import type { DatabaseTime, LibraryPath, OutputFormat } from "./common";

export type ArchiveLevel = "store" | "category" | "group";

export interface Store {
  id: number;
  name: string;
  /** One to three capital letters, unique. It names the store's folder and so never changes. */
  code: string;
  /** The cover image inside "_covers", with "/" separators. Older data may hold an absolute path. */
  logoPath: LibraryPath | null;
  remark: string | null;
  createdAt: DatabaseTime;
}

export interface StoreWithCount extends Store {
  /** Live images placed in the store, reused ones included. */
  imageCount: number;
}

export interface Category {
  id: number;
  storeId: number;
  name: string;
  /** One to three capital letters, unique within the store. It names a folder and so never changes. */
  code: string;
  /** The cover image, in the form of `Store.logoPath`. */
  samplePath: LibraryPath | null;
  remark: string | null;
  createdAt: DatabaseTime;
}

export interface CategoryWithCount extends Category {
  /** Live images placed in the category, reused ones included. */
  imageCount: number;
  /** The finished size (inside the cut line) in pixels; both null without a size preset. */
  width: number | null;
  height: number | null;
  bleed: BleedSpec;
  deliverRatio: DeliverRatio | null;
  /** The only format that the factory accepts; null for any. */
  deliverFormat: OutputFormat | null;
}

/** The aspect ratio that the factory requires of the finished size. A mismatch only warns. */
export interface DeliverRatio {
  w: number;
  h: number;
}

export interface Group {
  id: number;
  storeId: number;
  categoryId: number;
  /** Also the name of the group's folder. */
  name: string;
  /** The third segment of item codes, in capitals; without it they have three segments. Never changes. */
  code: string | null;
  remark: string | null;
  createdAt: DatabaseTime;
}

export interface GroupWithCount extends Group {
  /** Live images placed in the group, reused ones included. */
  imageCount: number;
}

export type PromptEntityType = ArchiveLevel;

/** A titled text, such as an image-generation prompt, that the card of its owner offers for copying. */
export interface EntityPrompt {
  id: number;
  entityType: PromptEntityType;
  entityId: number;
  title: string;
  content: string;
  /** Position among the owner's prompts, ascending from 1. */
  sortOrder: number;
  createdAt: DatabaseTime;
}

/** The parts of an item code such as "A_T_DOG_000001", or "A_T_000001" for a group without a code. */
export interface ParsedName {
  storeCode: string;
  categoryCode: string;
  groupCode: string | null;
  seq: number;
}
