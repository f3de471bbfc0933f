/*
 * Times the vector search over a big library, in whole, within one store and within a few hundred
 * images, then the reading of all vectors, and last the check and the reuse of images from the
 * second store. The first group of the library serves both as a narrow search scope and as the
 * target of the reuse.
 */
import { useTinyModel } from "@kit/models";
import { installTestShell } from "@kit/shell";
import { placementRepository } from "@main/modules/placements";
import { vectorStore } from "@main/services/vector";
import { buildBigLibrary, designVector } from "./big-library";
import { heading, reportLongRun, reportTime } from "./tools";

const { userDataDir } = installTestShell().info;
const library = buildBigLibrary({ vectors: true, userDataDir });
const query = designVector(100_001);
const largestStore = library.imageIdsOfStore(1);
const target = library.groups[0]!;

heading("Vectors, 100,000 images");
await reportTime("nearest 60 of 100,000", () => vectorStore.searchTopK(query, 60), 150);
await reportTime(
  "nearest 60 within a store of 50,000",
  () => vectorStore.searchWithin(query, largestStore, 60),
  200,
);
await reportTime("nearest 60 within 500", () =>
  vectorStore.searchWithin(query, target.imageIds.slice(0, 500), 60),
);
await reportLongRun("reading all vectors in slices", async () => {
  for await (const slice of vectorStore.readSlices(library.imageIds)) slice.clear();
});

heading("Reuse in a store of 50,000 images");
await useTinyModel();
const otherStore = library.imageIdsOfStore(2);
// The checks come before the reuse, which begins with the same images and would change what they
// find.
for (const count of [1, 100]) {
  await reportLongRun(`check of ${count}`, () =>
    placementRepository.precheck(otherStore.slice(0, count), target),
  );
}
await reportLongRun("reuse of 1,000", () => placementRepository.reuse(otherStore.slice(0, 1000), target));
