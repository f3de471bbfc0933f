import { embeddingService, isSameSpace, type VectorSpace } from "@main/services/embedding";
import { labelsRepository } from "./repository";

const underWay = new Map<string, Promise<Float32Array>>();

/** A cloud is paid for each text, so it gets each one once. The local model is quick, and remembers its own. */
export async function embedDescription(description: string): Promise<Float32Array> {
  const space = embeddingService.usesCloud() && (await embeddingService.loadedSpace());
  if (!space) return embeddingService.embedText(description);
  const kept = labelsRepository.findTextVector(description, space);
  if (kept) return kept;

  const key = JSON.stringify([description, space]);
  const request = underWay.get(key) ?? embedAndKeep(description, space).finally(() => underWay.delete(key));
  underWay.set(key, request);
  return request;
}

async function embedAndKeep(description: string, space: VectorSpace): Promise<Float32Array> {
  const vector = await embeddingService.embedText(description);
  // Another model may have been chosen while the cloud was asked.
  const present = await embeddingService.loadedSpace();
  if (present && isSameSpace(present, space)) labelsRepository.keepTextVector(description, space, vector);
  return vector;
}
