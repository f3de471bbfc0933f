// The tables of the infringement check as the rest of the module sees them, as `riskStore`. Each subject has a
// file of plain functions; two of the same name would be an error of the compiler. They belong to this machine
// alone and are no part of a partner's snapshot.

export * from "./detection/detection-batch-repo";
export * from "./detection/result-repo";
export * from "./library/counter-repo";
export * from "./library/entry-repo";
export * from "./library/entry-write-repo";
export * from "./library/match-repo";
export { revision } from "./library/revision-repo";
export * from "./packages/import-batch-repo";
export * from "./review/review-event-repo";
