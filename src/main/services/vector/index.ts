import { dbService } from "@main/services/db";
import { SqliteVecStore } from "./sqlite-vec-store";
import type { VectorStore } from "./vector-store";

export { inBlocks, type Multiply, ROUNDING_MARGIN, withMatrixProduct } from "./matrix-product";
export { findMostSimilar, type Likenesses } from "./most-similar";
export { MemberSearch } from "./nearest-members";
export { measurePairs, type PairSums } from "./pair-sums";
export { cosineSimilarity } from "./similarity";
export { fromBlob, toBlob, toRowId } from "./sqlite-vec-store";
export type * from "./vector-store";
export { SqliteVecStore };

export const vectorStore: VectorStore = new SqliteVecStore(dbService);
