import { readFileSync } from "node:fs";
import { join } from "node:path";
import { listFiles } from "./tree";

/** The files at any depth below `folder` whose bytes hold `text`, relative to the folder. */
export function filesContaining(folder: string, text: string): string[] {
  return listFiles(folder).filter((file) => readFileSync(join(folder, file)).includes(text));
}
