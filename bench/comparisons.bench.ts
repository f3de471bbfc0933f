/*
 * Times the work that compares pictures, once in a small and once in a large library: label
 * suggestions, the check before a reuse, the infringement check and a labelling run. Each round
 * opens its own library, loads the tiny model and adopts the risk vectors before anything is
 * timed. The labelling run comes last, since the links it writes would change what the earlier
 * steps find.
 */
import { makeImages } from "@kit/images";
import { useTinyModel } from "@kit/models";
import { check } from "@kit/risk";
import { runTask } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { registerInfringementIpc } from "@main/modules/infringement";
import { aiSuggest, LabelTask } from "@main/modules/labels/labeller";
import { placementRepository } from "@main/modules/placements";
import { dbService } from "@main/services/db";
import { embeddingService } from "@main/services/embedding";
import { bumpLibraryGeneration } from "@main/services/library-generation";
import { buildLargeLibrary, LARGEST_STORE } from "./large-library";
import { collectGarbage, heading, report, reportLongRun } from "./tools";

const DESIGN_COUNT = 200;

for (const imageCount of [1000, 100_000]) {
  dbService.close();
  buildLargeLibrary({ imageCount, vectors: true });
  registerInfringementIpc();
  await useTinyModel();
  await adoptRiskVectors();
  bumpLibraryGeneration();
  collectGarbage();

  heading(`Comparing pictures, ${imageCount.toLocaleString("en")} designs`);
  await reportLongRun("the first label suggestions after a start", () => aiSuggest(imageCount));
  await reportLongRun("for ten designs at once after an example more", () => {
    // Plain SQL goes past the label code, so the generation is raised by hand right after it. Both
    // are part of the time.
    dbService.connection.exec(
      `INSERT OR REPLACE INTO image_labels (image_id, label_id) VALUES (${imageCount}, 1)`,
    );
    bumpLibraryGeneration();
    // The ten calls are started together, and the time runs until the last has answered.
    return Promise.all(Array.from({ length: 10 }, (_, index) => aiSuggest(index + 1)));
  });
  // Five in a hundred: up to 50 of 1,000 designs, up to 5,000 of 100,000.
  const reused = idsOutside(LARGEST_STORE.storeId, imageCount * 0.05);
  const target = { ...LARGEST_STORE, groupId: 1 };
  await reportLongRun(`check before a reuse of ${reused.length.toLocaleString("en")}`, () =>
    placementRepository.precheck(reused, target),
  );
  const paths = await makeImages(tempDir(), DESIGN_COUNT, { width: 400 });
  await reportLongRun(`infringement check of ${DESIGN_COUNT}`, () => check(paths));
  const { applied } = await reportLongRun("labelling run over all", () =>
    // At the usual strictness these designs fit a hundred labels each, and the run would measure the disk.
    runTask(new LabelTask({ threshold: 0.95 })),
  );
  report("  links written", applied.toLocaleString("en"));
}

/** The stand-in for the model did not make them, but their number is what counts. */
async function adoptRiskVectors(): Promise<void> {
  // Records the loaded model's version and identity as those of the risk vectors, so it must come
  // after `useTinyModel`.
  const space = await embeddingService.loadedSpace();
  dbService.connection
    .prepare("INSERT OR REPLACE INTO risk_library_meta (key, value) VALUES ('vector_space', ?)")
    .run(JSON.stringify([space?.specVersion, space?.modelIdentity]));
}

/**
 * Ids of images without a placement in the store, at most `count` of them; if fewer exist, the
 * list is shorter. `pluck` gives bare ids instead of rows.
 */
function idsOutside(storeId: number, count: number): number[] {
  return dbService.connection
    .prepare<[number, number], number>(`
      SELECT id FROM images WHERE id NOT IN (SELECT image_id FROM placements WHERE store_id = ?) LIMIT ?`)
    .pluck()
    .all(storeId, count);
}
