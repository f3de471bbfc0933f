import { dbService } from "@main/services/db";

/**
 * Makes the open database refuse some writes as a full disk would. `when` is a trigger's event:
 * "INSERT ON labels", or "DELETE ON images WHEN old.id = 3".
 */
export function failWrites(when: string): void {
  dbService.connection.exec(`
    CREATE TEMP TRIGGER failing_write BEFORE ${when}
    BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);
}
