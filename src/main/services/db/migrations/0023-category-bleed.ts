import type { Migration } from "./migration";

/** `width` and `height` keep meaning the finished size; the bleed is added around it. */
export const categoryBleed: Migration = {
  version: "0023_category_bleed",
  sql: `
    ALTER TABLE store_category_sizes ADD COLUMN bleed_top INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE store_category_sizes ADD COLUMN bleed_right INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE store_category_sizes ADD COLUMN bleed_bottom INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE store_category_sizes ADD COLUMN bleed_left INTEGER NOT NULL DEFAULT 0;
    ALTER TABLE store_category_sizes ADD COLUMN bleed_mode TEXT NOT NULL DEFAULT 'mirror';
    ALTER TABLE store_category_sizes ADD COLUMN deliver_ratio_w INTEGER;
    ALTER TABLE store_category_sizes ADD COLUMN deliver_ratio_h INTEGER;
    ALTER TABLE store_category_sizes ADD COLUMN deliver_format TEXT;`,
};
