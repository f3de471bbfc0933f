import type Database from "better-sqlite3";
import { readAside } from "./reader";

/** Far above the number of fixed statements; only SQL that is put together from filters can reach it. */
const MAX_CACHED_STATEMENTS = 500;

const PAGE_SIZE = 1000;

/**
 * The open database as repositories see it. `prepare` compiles each SQL text once, so a method can state
 * its SQL where it runs it and needs no cache of its own.
 */
export class Connection {
  private readonly compiled = new Map<string, Database.Statement>();
  private readonly readsAside = new Set<Promise<unknown>>();

  constructor(private readonly database: Database.Database) {}

  get inTransaction(): boolean {
    return this.database.inTransaction;
  }

  /** `Params` is a tuple for "?" placeholders, or one record for named ones. */
  prepare<Params extends object = unknown[], Row = unknown>(sql: string): Statement<Bound<Params>, Row> {
    return new Statement((this.compiled.get(sql) ?? this.compile(sql)) as Database.Statement<unknown[], Row>);
  }

  /**
   * Reads page by page as the caller goes on, who may therefore pause and write. The statement takes the
   * last id read and the page's size: "… WHERE id > ? ORDER BY id LIMIT ?".
   */
  *readInPages<Row extends { id: number }>(sql: string): Iterable<Row> {
    let lastId: number | undefined = Number.MIN_SAFE_INTEGER;
    while (lastId !== undefined) {
      const page: Row[] = this.prepare<[number, number], Row>(sql).all(lastId, PAGE_SIZE);
      yield* page;
      lastId = page[PAGE_SIZE - 1]?.id;
    }
  }

  /**
   * Runs a statement on another thread, for what takes long in a large library. It sees all that is committed,
   * and has `text_matches(text, pattern)` for the patterns of `patternOfAny`. "value" reads the first column only.
   */
  async readAside<Row>(sql: string, params: object, shape: "record" | "value" = "record"): Promise<Row[]> {
    const reading = readAside({ databasePath: this.database.name, sql, params, shape });
    this.readsAside.add(reading);
    try {
      return (await reading) as Row[];
    } finally {
      this.readsAside.delete(reading);
    }
  }

  async finishReadsAside(): Promise<void> {
    await Promise.allSettled(this.readsAside);
  }

  exec(script: string): void {
    this.database.exec(script);
  }

  pragma(source: string, options?: Database.PragmaOptions): unknown {
    return this.database.pragma(source, options);
  }

  private compile(sql: string): Database.Statement {
    if (this.compiled.size >= MAX_CACHED_STATEMENTS) this.compiled.clear();
    const statement = this.database.prepare(sql);
    this.compiled.set(sql, statement);
    return statement;
  }
}

type Bound<Params> = Params extends unknown[] ? Params : [Params];

/**
 * One caller's use of a compiled statement. The binding keeps the row shape and a running iteration on the
 * compiled statement itself, where they would leak to every other user of the same SQL text.
 */
export class Statement<Params extends unknown[] = unknown[], Row = unknown> {
  private shape: "record" | "value" | "list" = "record";

  constructor(private readonly shared: Database.Statement<unknown[], Row>) {}

  /** Each row is read as the value of its first column. */
  pluck(): this {
    this.shape = "value";
    return this;
  }

  /** Each row is read as the list of its values. */
  raw(): this {
    this.shape = "list";
    return this;
  }

  run(...params: Params): Database.RunResult {
    return this.shared.run(...params);
  }

  get(...params: Params): Row | undefined {
    return this.reader().get(...params);
  }

  all(...params: Params): Row[] {
    return this.reader().all(...params);
  }

  /** Nothing can be written until the iteration has ended, so never await inside it. */
  iterate(...params: Params): IterableIterator<Row> {
    return this.reader().iterate(...params);
  }

  private reader(): Database.Statement<unknown[], Row> {
    const { shared, shape } = this;
    const idle = shared.busy ? shared.database.prepare<unknown[], Row>(shared.source) : shared;
    return idle.pluck(shape === "value").raw(shape === "list");
  }
}
