export type { Connection } from "./connection";
export { DB_FILE_NAME, DbService, dbService } from "./db-service";
export type { SnapshotExport, SnapshotTablePayload } from "./snapshot";
