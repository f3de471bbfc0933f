/*
 * Times gallery queries, counts, picture search, bulk edits and file operations on one large
 * generated library. The setup runs as top-level code: labels, codes and paths are prepared first
 * and shared by the later measurements. The reads come before the edits, which change notes,
 * availability and labels of the large store, so the order of the sections decides what the
 * queries see. The export uses the same images as the deletion and has to precede it.
 */
import { join } from "node:path";
import { makeImage } from "@kit/images";
import { useTinyModel } from "@kit/models";
import { installTestShell } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { writeTree } from "@kit/tree";
import { galleryRepository as gallery } from "@main/modules/gallery";
import { settingsService } from "@main/services/settings";
import type { ListImagesQuery } from "@shared/types";
import { buildBigLibrary } from "./big-library";
import { heading, reportLongRun, reportTime } from "./tools";

const { userDataDir } = installTestShell().info;
const { imageIds, imageIdsOfStore } = buildBigLibrary({ vectors: true, userDataDir });
const root = settingsService.update({ libraryRoot: tempDir() }).libraryRoot;
const storeIds = imageIdsOfStore(1);
/**
 * The callback reads imageIds, so the library has to be built above this line. Ids divisible by 6
 * get both labels of twoLabels, those of steps 2 and 3.
 */
const labelIds = [2, 3, 5, 7, 11, 13, 17, 19].map(labelEveryNth);
const twoLabels = labelIds.slice(0, 2);
/**
 * The names serve twice: the first 500, joined with commas, become the pasted search, and the
 * whole list keys the CSV import.
 */
const codes = (await gallery.listImages({ storeId: 1, limit: 20_000, offset: 0 })).items.map(
  ({ name }) => name,
);

const PAGES: [string, Partial<ListImagesQuery>][] = [
  ["by number", {}],
  ["newest first, far down", { sortBy: "imported_at", sortOrder: "desc", offset: 40_000 }],
  ["by name", { sortBy: "name" }],
  ["with two labels", { labelIds: twoLabels }],
  ["without labels", { untagged: true }],
  ["placed in another store", { facetScope: { type: "store", ids: [4] } }],
  ["with a keyword", { search: "图案 77" }],
];

heading("Gallery: a page of 240 in a store of 50,000 images");
// The store comes after the spread and so wins over a query's own. The second loop passes the same
// queries without it, so both tables can be compared row by row.
for (const [what, query] of PAGES) await reportTime(what, () => page({ ...query, storeId: 1 }), 50);
await reportTime("with 500 pasted item codes", () =>
  page({ storeId: 1, search: codes.slice(0, 500).join() }),
);

heading("Gallery: a page of 240 among all 100,000 images");
for (const [what, query] of PAGES) await reportTime(what, () => page(query), 300);

heading("Gallery: counts");
await reportTime("stores", () => gallery.listStores());
await reportTime("categories of the large store", () => gallery.listCategories(1));
await reportTime("label chips of the large store", () => gallery.listLabelCounts({ storeId: 1 }));
await reportTime("label chips of the whole library", () => gallery.listLabelCounts({}));
await reportTime("labels of the large store", () => gallery.listLabels({ storeId: 1 }));

heading("Gallery: search by picture");
await useTinyModel();
const search = { filePath: await makeImage(join(tempDir(), "query.png")), storeId: 1, minSimilarity: -1 };
await reportTime("in a store of 50,000", () => gallery.searchByImage(search), 200);
await reportTime(
  "there, with two labels",
  () => gallery.searchByImage({ ...search, labelIds: twoLabels }),
  200,
);
await reportTime("in one of its categories", () => gallery.searchByImage({ ...search, categoryId: 1 }), 200);

heading("Gallery: edits in one transaction");
const metaMap = Object.fromEntries(codes.map((code) => [code, { productId: code }]));
await reportTime("a CSV of 20,000 rows", () => gallery.importMetaCsv(metaMap), 1000, 1);
await reportTime("a note on 50,000", () => gallery.updateMeta({ ids: storeIds, note: "清仓" }), 1000, 1);
await reportTime("take down 50,000", () => gallery.setUnavailable(storeIds, true), 1000, 1);
// The last label is the one of step 19, so about 18 of 19 images here do not carry it yet and the
// edit has links to write.
await reportTime("a label on 50,000", () => gallery.setImagesLabels(storeIds, labelIds.slice(-1)), 1000, 1);

heading("Gallery: files");
const ids = storeIds.slice(0, 3000);
// Puts a small file at the path of each chosen image under the library root, so that the export
// and the deletion have real files to work on.
writeTree(root, Object.fromEntries(ids.map((id) => [gallery.getImageDetail(id).filePath, "design"])));
await reportLongRun("export 3,000", () => gallery.exportImages({ ids, outputDir: tempDir() }));
await reportLongRun("delete 3,000", () => gallery.deleteImages(ids));

/**
 * Gives a new label to the images whose id is a multiple of the step and returns its id: step 7
 * takes ids 7, 14, 21 and so on.
 */
function labelEveryNth(step: number): number {
  const { id } = gallery.createLabel({ name: `每 ${step} 张` });
  const labelled = imageIds.filter((imageId) => imageId % step === 0);
  gallery.setImagesLabels(labelled, [id]);
  return id;
}

/**
 * The query is spread last, so it can replace the defaults: an offset of 40,000 skips that many
 * rows and still reads 240.
 */
function page(query: Partial<ListImagesQuery>) {
  return gallery.listImages({ limit: 240, offset: 0, ...query });
}
