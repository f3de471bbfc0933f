export { cosineSimilarity } from "@main/services/vector";
