/** Vocabulary and merges have 49,000 entries each: read in one go, either would be a noticeable pause. */
import { once } from "node:events";
import { readFile } from "node:fs/promises";
import { Worker } from "node:worker_threads";
import { forEachInSlices } from "@main/lib/time-slice";

/** `JSON.parse` cannot be run in slices, so it gets a thread. */
const PARSE_VOCABULARY = `
  const { parentPort, workerData } = require("node:worker_threads");
  const vocabulary = JSON.parse(workerData) ?? {};
  parentPort.postMessage({ tokens: Object.keys(vocabulary), ids: Object.values(vocabulary) });`;

/** The id of each token. */
export async function readVocabulary(path: string): Promise<Map<string, number>> {
  const workerData = await readFile(path, "utf8");
  const parser = new Worker(PARSE_VOCABULARY, { eval: true, execArgv: [], workerData });
  const [{ tokens, ids }] = await once(parser, "message");

  const vocabulary = new Map<string, number>();
  await forEachInSlices<string>(tokens, (token, index) => {
    if (typeof ids[index] === "number") vocabulary.set(token, ids[index]);
  });
  return vocabulary;
}

/** The merges in the order of their ranks, each as its two symbols with a space between them. */
export async function readMerges(path: string): Promise<string[]> {
  const text = await readFile(path, "utf8");
  // Only the header is a comment: some merges begin with "#" too.
  return text.split(/\r?\n/).filter((line) => line !== "" && !line.startsWith("#version"));
}
