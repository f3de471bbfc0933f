export type * from "./records";
export { IngestRepository, ingestRepository } from "./repository";
