import { join } from "node:path";
import type { Connection, DbService } from "@main/services/db";

export type Row = Record<string, unknown>;

/** Partial rows by table name. */
export type TestRows = Record<string, Row[]>;

const PARENTS_FIRST = ["stores", "categories", "groups", "images", "labels"];

/**
 * Inserts rows that name only the columns a test cares about.
 *
 * - A required column gets a default: `images: [{ id: 3 }]` is "A_T_000003", at "A/T/组1/A_T_000003.png".
 * - A missing store, category, group, image or label that a row refers to is made. Children never are: for
 *   an image's home placement write `placements: [{ image_id: 3 }]`, and add a `store_id` for a reuse.
 * - A vector is `vec_embeddings: [{ rowid: 3, embedding: aFloat32Array }]`.
 */
export function insertRows(db: DbService, rows: TestRows): void {
  const writer = new RowWriter(db.connection);
  db.transaction(() => {
    for (const table of new Set([...PARENTS_FIRST, ...Object.keys(rows)])) {
      for (const row of rows[table] ?? []) writer.insert(table, row);
    }
  });
}

/** What a table's rows need beyond plain filler values; a row's own values win over these. */
const DEFAULTS: Record<string, (row: Row & { id: number }, writer: RowWriter) => Row> = {
  stores: ({ id }, writer) => ({ name: `店铺${id}`, code: writer.freeCode("stores", {}, id) }),
  categories({ id, store_id = 1 }, writer) {
    writer.findOrInsert("stores", { id: store_id });
    return { store_id, name: `品类${id}`, code: writer.freeCode("categories", { store_id }, CODE_T) };
  },
  groups: (row, writer) => ({ ...writer.categoryScope(row), name: `组${row.id}` }),
  images(row, writer) {
    const { scope, folder, code } = writer.slot(row, row.seq ?? row.id);
    const { id, name = code, format = "png" } = row;
    return {
      ...scope,
      name,
      format,
      original_filename: `design-${id}.${format}`,
      file_path: join(folder, `${name}.${format}`),
      file_hash: id.toString(16).padStart(64, "0"),
      width: 100,
      height: 100,
      size_bytes: 1000,
    };
  },
  placements(row, writer) {
    const { image_id = 1 } = row;
    const image = writer.find("images", { id: image_id });
    const isHome = SCOPE_COLUMNS.every((column) => !(column in row) || row[column] === image?.[column]);
    const { scope, code } = writer.slot(isHome ? { ...image, ...row } : row, row.seq ?? image?.seq ?? row.id);
    const image_name = image?.name ?? row.code ?? code;
    const origin = image && !isHome ? "reuse" : "import";
    return { ...scope, image_id, image_name, origin, code: image && isHome ? image_name : code };
  },
  store_category_sizes: (row, writer) => ({ ...writer.categoryScope(row), width: 100, height: 100 }),
  clip_templates: (row, writer) => ({ ...writer.categoryScope(row), width: 100, height: 100 }),
  labels: ({ id }) => ({ name: `标签${id}` }),
  image_change_logs: () => ({ source: "manual" }),
  product_bindings: () => ({ match_method: "manual", source: "confirmed" }),
  infringement_results: () => ({ conclusion: "none" }),
  task_runs: () => ({ type: "import", status: "finished" }),
  workflow_runs: () => ({ status: "done", node_states: "[]" }),
};

const SCOPE_COLUMNS = ["store_id", "category_id", "group_id"];
const CODE_T = 20;

class RowWriter {
  constructor(private readonly connection: Connection) {}

  insert(table: string, given: Row): Row {
    if (table.startsWith("vec_")) return this.write(table, { ...given, rowid: BigInt(Number(given.rowid)) });

    const id = typeof given.id === "number" ? given.id : this.nextRowId(table);
    const row = { ...DEFAULTS[table]?.({ ...given, id }, this), ...given };
    for (const { name, type } of this.requiredColumns(table)) {
      if (row[name] === undefined) row[name] = type === "TEXT" ? `${name}-${id}` : name === "id" ? id : 1;
    }
    for (const { from, table: parent } of this.foreignKeys(table))
      this.findOrInsert(parent, { id: row[from] });
    return this.write(table, row);
  }

  find(table: string, match: Row): Row | undefined {
    const conditions = Object.keys(match).map((column) => `${column} = ?`);
    return this.connection
      .prepare<unknown[], Row>(`SELECT * FROM ${table} WHERE ${conditions.join(" AND ")} ORDER BY id LIMIT 1`)
      .get(...Object.values(match));
  }

  findOrInsert(table: string, match: Row, rest: Row = {}): Row {
    return this.find(table, match) ?? this.insert(table, { ...rest, ...match });
  }

  /** The row's category, or else the first one of its store. */
  categoryScope({ store_id, category_id }: Row): Row {
    const category =
      category_id === undefined
        ? this.findOrInsert("categories", { store_id: store_id ?? 1 })
        : this.findOrInsert("categories", { id: category_id }, { store_id: store_id ?? 1 });
    return { store_id: store_id ?? category.store_id, category_id: category.id };
  }

  /** Where a number lies in the row's group, or else in the first group of its category. */
  slot(row: Row, seq: unknown): { scope: Row; folder: string; code: string } {
    const named = row.group_id === undefined ? undefined : { id: row.group_id };
    const group =
      (named && this.find("groups", named)) ??
      this.findOrInsert("groups", named ?? this.categoryScope(row), this.categoryScope(row));
    const store = this.findOrInsert("stores", { id: row.store_id ?? group.store_id });
    const category = this.findOrInsert("categories", { id: row.category_id ?? group.category_id });
    return {
      scope: { store_id: store.id, category_id: category.id, group_id: group.id, seq },
      folder: join(`${store.code}`, `${category.code}`, `${group.name}`),
      code: [store.code, category.code, group.code, `${seq}`.padStart(6, "0")].filter(Boolean).join("_"),
    };
  }

  /** The first of "A" (1) to "Z" (26), "AA" and so on that is still free, counting from `position`. */
  freeCode(table: string, scope: Row, position: number): string {
    const code = letters(position);
    return this.find(table, { ...scope, code }) ? this.freeCode(table, scope, position + 1) : code;
  }

  private write(table: string, row: Row): Row {
    const columns = Object.keys(row);
    this.connection
      .prepare(`INSERT INTO ${table} (${columns}) VALUES (${columns.map(() => "?")})`)
      .run(...Object.values(row));
    return row;
  }

  private nextRowId(table: string): number {
    return this.connection
      .prepare<[], number>(`SELECT coalesce(max(rowid), 0) + 1 FROM ${table}`)
      .pluck()
      .get()!;
  }

  private requiredColumns(table: string) {
    return this.connection
      .prepare<[string], { name: string; type: string }>(
        `SELECT name, type FROM pragma_table_info(?) WHERE ("notnull" OR pk) AND dflt_value IS NULL`,
      )
      .all(table);
  }

  private foreignKeys(table: string) {
    return this.connection
      .prepare<[string], { from: string; table: string }>("SELECT * FROM pragma_foreign_key_list(?)")
      .all(table);
  }
}

function letters(position: number): string {
  if (position <= 0) return "";
  return letters(Math.floor((position - 1) / 26)) + String.fromCharCode(65 + ((position - 1) % 26));
}
