export type { Connection, Statement } from "./connection";
export { DB_FILE_NAME, DbService, dbService } from "./db-service";
