export interface Migration {
  /** Four digits, an underscore and a snake-case name. */
  version: string;
  sql: string;
  /** The script frames its own transaction and writes its own ledger row. */
  raw?: boolean;
}

/**
 * A migration that rebuilds or renames a table that others refer to. With foreign keys on, dropping the
 * old table would cascade into its children, and SQLite ignores the switch inside a transaction.
 */
export function withoutForeignKeys({ version, sql }: Migration): Migration {
  return {
    version,
    raw: true,
    sql: `
      PRAGMA foreign_keys = OFF;
      BEGIN;
      ${sql}
      INSERT INTO schema_version (version) VALUES ('${version}');
      COMMIT;
      PRAGMA foreign_keys = ON;`,
  };
}
