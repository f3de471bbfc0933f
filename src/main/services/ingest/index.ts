export type * from "./records";
export { ingestRepository } from "./repository";
