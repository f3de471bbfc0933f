// The paths of archived files as the pages get them. None of this looks at the disk.

import { getRemoteLibraryRoot } from "@main/services/connection-state";
import { ingestRepository } from "@main/services/ingest";
import { libraryService } from "@main/services/library";
import { thumbnailService } from "@main/services/thumbnail";
import type { ImageRecord } from "@shared/types";

export interface ThumbCtx {
  root: string;
  storeCodes: Map<number, string>;
  categoryCodes: Map<number, string>;
}

/** While the database holds a copy of a host's library, the files lie on the host. */
export function shownRoot(): string | null {
  return (getRemoteLibraryRoot() ?? localRoot()) || null;
}

export function localRoot(): string | null {
  return libraryService.isConfigured() ? libraryService.root() : null;
}

/** Read once for a whole list of images; null without a root. */
export function thumbCtx(): ThumbCtx | null {
  const root = shownRoot();
  if (!root) return null;
  const { stores, categories } = ingestRepository.listEntityCodes();
  return {
    root,
    storeCodes: new Map(stores.map(({ id, code }) => [id, code])),
    categoryCodes: new Map(categories.map(({ id, code }) => [id, code])),
  };
}

/** A reused image shows the thumbnail of its home. The empty text when the path cannot be told. */
export function thumbPathFor(
  image: Pick<ImageRecord, "storeId" | "categoryId" | "name">,
  ctx = thumbCtx(),
): string {
  const storeCode = ctx?.storeCodes.get(image.storeId);
  const categoryCode = ctx?.categoryCodes.get(image.categoryId);
  if (!ctx || !storeCode || !categoryCode) return "";
  return thumbnailService.thumbPath(ctx.root, storeCode, categoryCode, image.name);
}
