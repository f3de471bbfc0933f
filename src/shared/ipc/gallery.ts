/*
 * Types the requests behind the gallery: stores hold categories, categories hold groups, and
 * images are listed, edited, exported and searched within them. Creating names the parents by id,
 * while updating and deleting need only the record's own id. Quick requests answer with the record
 * or with counts; seeding the demo answers with a task id instead.
 */
import type {
  BleedSpec,
  Category,
  CategoryWithCount,
  DeliverRatio,
  EntityPrompt,
  FileFailure,
  Group,
  GroupWithCount,
  ImageDetail,
  ImageListItem,
  ImageMeta,
  ImageSearchResult,
  ListImagesQuery,
  OutputFormat,
  Page,
  PromptEntityType,
  Store,
  StoreWithCount,
} from "@shared/types";
import type { Nothing } from "./results";

export interface GalleryChannels {
  "stores:list": { args: []; result: StoreWithCount[] };
  "stores:create": {
    args: [{ name: string; code?: string; logoPath?: string; remark?: string | null }];
    result: Store;
  };
  "stores:update": {
    /**
     * Unlike on creation, `logoPath` may be null here, which is distinct from leaving it out.
     * `code` has no null form, though a group's does.
     */
    args: [{ id: number; name?: string; code?: string; logoPath?: string | null; remark?: string | null }];
    result: Store;
  };
  "stores:delete": { args: [{ id: number }]; result: Nothing };

  "categories:list": { args: [{ storeId: number }]; result: CategoryWithCount[] };
  "categories:create": {
    args: [{ storeId: number; name: string; samplePath?: string } & CategoryFields];
    result: Category;
  };
  "categories:update": {
    /**
     * No `storeId` is accepted, so this request cannot ask for a move to another store.
     */
    args: [{ id: number; name?: string; samplePath?: string | null } & CategoryFields];
    result: Category;
  };
  "categories:delete": { args: [{ id: number }]; result: Nothing };

  "groups:list": { args: [{ storeId: number; categoryId: number }]; result: GroupWithCount[] };
  "groups:create": {
    args: [{ storeId: number; categoryId: number; name: string; code?: string; remark?: string | null }];
    result: Group;
  };
  "groups:update": {
    args: [{ id: number; name?: string; code?: string | null; remark?: string | null }];
    result: Group;
  };
  "groups:delete": { args: [{ id: number }]; result: Nothing };

  "entity-prompts:list": {
    /**
     * Both fields are needed to name the owner, since an id alone does not tell which type of
     * entity it belongs to.
     */
    args: [{ entityType: PromptEntityType; entityId: number }];
    result: EntityPrompt[];
  };
  "entity-prompts:create": {
    args: [{ entityType: PromptEntityType; entityId: number; title: string; content: string }];
    result: EntityPrompt;
  };
  "entity-prompts:update": { args: [{ id: number; title?: string; content?: string }]; result: EntityPrompt };
  "entity-prompts:delete": { args: [{ id: number }]; result: Nothing };

  "images:list": { args: [ListImagesQuery]; result: Page<ImageListItem> };
  "images:list-ids": { args: [Omit<ListImagesQuery, "limit" | "offset">]; result: number[] };
  "images:detail": { args: [{ id: number }]; result: ImageDetail };
  "images:update-meta": {
    args: [
      {
        /**
         * One set of values goes with the whole list. Images that need different values take
         * separate requests, or the CSV import, which carries values per item code.
         */
        ids: number[];
        productId?: string | null;
        title?: string | null;
        elementDesc?: string | null;
        note?: string | null;
      },
    ];
    result: Nothing;
  };
  "images:replace": { args: [{ id: number; filePath: string }]; result: ImageDetail };
  /** The argument is keyed by item code, a reuse's too. */
  "images:import-meta-csv": {
    args: [Record<string, ImageMeta>];
    result: { updated: number; unchanged: number; notFound: string[] };
  };
  "images:set-unavailable": { args: [{ ids: number[]; unavailable: boolean }]; result: Nothing };
  /**
   * `skipped` are the images kept because their file could not be moved to the trash; `withoutFile` counts the
   * deleted ones that had none at their place.
   */
  "images:delete": {
    args: [{ ids: number[] }];
    /**
     * For three ids, one of them without a file and one whose file cannot be moved, this gives
     * `deleted` 2, `withoutFile` 1 and one id in `skipped`.
     */
    result: { deleted: number; withoutFile: number; skipped: number[] };
  };
  "images:reveal": { args: [{ id: number }]; result: Nothing };
  "images:thumb-path": { args: [{ id: number }]; result: string };
  "images:absolute-paths": { args: [{ ids: number[] }]; result: { id: number; path: string | null }[] };
  "images:export": {
    args: [
      {
        /**
         * One folder for the whole request; `names`, `ids` and `scope` are each optional to the
         * type.
         */
        outputDir: string;
        names?: string[];
        ids?: number[];
        /** The store, category or group being browsed, whose item codes name the copies. */
        scope?: { storeId?: number; categoryId?: number; groupId?: number };
      },
    ];
    /** `notFound` and `failed` name the images by their item codes. */
    result: { exported: number; notFound: string[]; failed?: FileFailure[]; paths?: string[] };
  };
  "images:search-by-image": { args: [ImageSearchQuery]; result: ImageSearchResult };

  /** Generates demo images and archives them through the real import. */
  "gallery:seed-demo": { args: []; result: { taskId: string } };
}

/**
 * Shared by creating and updating a category, so a field added here is accepted by both. All are
 * optional; null is admitted only for the remark and the two delivery fields, not for the sizes or
 * the bleed.
 */
interface CategoryFields {
  code?: string;
  width?: number;
  height?: number;
  remark?: string | null;
  bleed?: BleedSpec;
  deliverRatio?: DeliverRatio | null;
  deliverFormat?: OutputFormat | null;
}

/** A picture to look for within a store, narrowed by the gallery's current filters. */
export interface ImageSearchQuery extends Omit<ListImagesQuery, "sortBy" | "sortOrder" | "limit" | "offset"> {
  filePath: string;
  /**
   * Required, so a search cannot be sent without naming a store.
   */
  storeId: number;
  /**
   * Declared anew, because the listing's own `limit` is omitted above along with `offset`: a
   * search can be capped but not paged through.
   */
  limit?: number;
  minSimilarity?: number;
}
