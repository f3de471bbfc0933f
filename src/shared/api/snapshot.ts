// The copy of the host's database and vectors that a partner pulls.

/** Parents before children: inserted in this order, the rows satisfy every foreign key. */
export const SNAPSHOT_TABLE_NAMES = [
  "stores",
  "categories",
  "groups",
  "images",
  "image_change_logs",
  "placements",
  "product_bindings",
  "seq_counter",
  "store_category_sizes",
  "clip_templates",
  "entity_prompts",
] as const;

export type SnapshotTableName = (typeof SNAPSHOT_TABLE_NAMES)[number];

type Row = Record<string, unknown>;

export interface DbSnapshotTable<Rows = Row[]> {
  table: string;
  rows: Rows;
}

/** By table. The rows may come from the database only as they are read. */
export type SnapshotRows = Partial<Record<string, Iterable<Row>>>;

/** A partner inserts the tables in the order of the keys. */
export type DbSnapshot = Record<SnapshotTableName, DbSnapshotTable<Iterable<Row>>>;

/** A table that the export lacks is still sent, empty, so that the partner drops its stale rows. */
export function buildDbSnapshot(exported: SnapshotRows): DbSnapshot {
  const entries = SNAPSHOT_TABLE_NAMES.map((table) => [table, { table, rows: exported[table] ?? [] }]);
  return Object.fromEntries(entries);
}

export interface VectorSnapshotItem {
  imageId: number;
  /** Base64 of the stored bytes: 512 little-endian float32 values. */
  embedding: string;
}

export interface VectorSnapshotPage {
  items: VectorSnapshotItem[];
  total: number;
  /** As the host applied it, like `limit`. */
  offset: number;
  limit: number;
  hasMore: boolean;
}
