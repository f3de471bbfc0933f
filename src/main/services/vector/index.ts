import { dbService } from "@main/services/db";
import { SqliteVecStore } from "./sqlite-vec-store";
import type { VectorStore } from "./vector-store";

export { findClosest } from "./closest";
export { findMostSimilar, type Likenesses } from "./most-similar";
export { cosineSimilarity } from "./similarity";
export { toBlob, toRowId } from "./sqlite-vec-store";
export type * from "./vector-store";
export { SqliteVecStore };

export const vectorStore: VectorStore = new SqliteVecStore(dbService);
