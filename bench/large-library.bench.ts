/*
 * Sends one list of requests to a library with 1,000 designs and to one with 100,000, and prints
 * side by side how long each request held the main thread at most. For each size the library is
 * built, the handlers are registered, the requests are measured one by one and the database is
 * closed. Figures and requests are matched by their index in the list.
 */
import { request } from "@kit/shell";
import { registerGalleryIpc } from "@main/modules/gallery";
import { registerInfringementIpc } from "@main/modules/infringement";
import { registerLabelIpc } from "@main/modules/labels";
import { registerTrashIpc } from "@main/modules/trash";
import { dbService } from "@main/services/db";
import { buildLargeLibrary, LARGEST_LABELS, LARGEST_STORE } from "./large-library";
import { collectGarbage, formatMs, heading, measure, report } from "./tools";

const { storeId, categoryId } = LARGEST_STORE;
const { taughtMost, taughtWell, widest } = LARGEST_LABELS;
const page = { limit: 240, offset: 0 };
const facetScope = { type: "store" as const, ids: [2] };
/** Of groups that both libraries have. */
const codes = Array.from({ length: 50 }, (_, index) => `A_T_G${index + 1}_000001`).join("、");

/**
 * The last two requests change the labels, so they stand after all that read. With 100,000 designs
 * the label to be merged has 50,000 links, one for each odd id.
 */
const REQUESTS: [string, () => Promise<unknown>][] = [
  ["the shops", () => request("stores:list")],
  ["the categories of the largest shop", () => request("categories:list", { storeId })],
  ["the groups of its largest category", () => request("groups:list", { storeId, categoryId })],
  ["a page of its designs", () => request("images:list", { storeId, ...page })],
  ["its labels", () => request("labels:list", { storeId })],
  ["its counts for the label filter", () => request("labels:counts", { storeId })],
  ["a page of all designs", () => request("images:list", page)],
  ["the ids of all designs", () => request("images:list-ids", {})],
  ["all counts for the label filter", () => request("labels:counts", {})],
  ["a search for two words", () => request("images:list", { search: "图案 77，春季", ...page })],
  ["a search for 50 item codes", () => request("images:list", { search: codes, ...page })],
  ["the designs that another shop uses too", () => request("images:list", { facetScope, ...page })],
  ["a search in the risk list", () => request("risk:list", { search: "品牌7", ...page })],
  ["the trash", () => request("trash:list", {})],
  ["its next page", () => request("trash:list", { offset: 50, limit: 50 })],
  ["merging the widest label", () => request("labels:merge", { fromId: widest, toId: taughtWell })],
  ["deleting a label with many examples", () => request("labels:delete", { id: taughtMost })],
];

async function blocksOf(imageCount: number): Promise<string[]> {
  buildLargeLibrary({ imageCount });
  for (const register of [registerGalleryIpc, registerInfringementIpc, registerLabelIpc, registerTrashIpc])
    register();
  collectGarbage();
  const blocks: string[] = [];
  // One at a time, because requests that ran together would be charged with each other's blocks.
  for (const [, send] of REQUESTS) blocks.push(formatMs((await measure(send)).longestBlockMs));
  // The next size opens the same shared service on a library of its own.
  dbService.close();
  return blocks;
}

/**
 * The elements are awaited in turn, so the small library is closed before the large one is built.
 */
const [small, large] = [await blocksOf(1000), await blocksOf(100_000)];
heading("Longest block of the main thread, with 1,000 designs and with 100,000 (aim: under 50 ms)");
for (const [index, [what]] of REQUESTS.entries())
  report(what, `${small[index]!.padStart(8)}${large[index]!.padStart(12)}`);
