// Folders that were prepared alike name their pictures alike: a CSV speaks of the pictures that lie with it.

import type { PreviewItem } from "@renderer/lib/intake/intake";
import type { CsvParseResult } from "@renderer/lib/intake/meta-csv";
import { fileNameOf } from "@shared/filename";
import type { ImageMeta } from "@shared/types";
import { shallow } from "zustand/shallow";

/** What the CSV files of one folder say together. */
export interface FolderCsv extends CsvParseResult {
  /** The start of its pictures' paths. Empty for a CSV that lies with none of them: it speaks of all. */
  folder: string;
  filenames: string[];
  /** The names to which the files give different values. */
  conflicts: string[];
}

export interface CsvFile {
  /** Unknown for a file from the browser's own dialog. */
  path?: string;
  filename: string;
  result: CsvParseResult;
}

export function groupByFolder(files: CsvFile[], items: PreviewItem[]): FolderCsv[] {
  const folderOf = ({ path = "", filename }: CsvFile) => {
    const folder = path.slice(0, -filename.length);
    return items.some((item) => item.path.startsWith(folder)) ? folder : "";
  };
  const folders = new Set(files.map(folderOf));
  return Array.from(folders, (folder) => {
    const own = files.filter((file) => folderOf(file) === folder);
    return {
      folder,
      filenames: own.map(({ filename }) => filename),
      ...mergeCsvResults(own.map(({ result }) => result)),
    };
  });
}

/** A CSV for all pictures takes the place of every other, one for a folder that of the folder's last. */
export function withLoaded(current: FolderCsv[], loaded: FolderCsv[]): FolderCsv[] {
  const folders = new Set(loaded.map(({ folder }) => folder));
  return folders.has("") ? loaded : [...current.filter(({ folder }) => !folders.has(folder)), ...loaded];
}

/** The later file wins. */
export function mergeCsvResults(results: CsvParseResult[]): CsvParseResult & { conflicts: string[] } {
  const merged = new Map<string, ImageMeta>();
  const conflicts = new Set<string>();
  for (const [key, meta] of results.flatMap(({ metaMap }) => Object.entries(metaMap))) {
    if (merged.has(key) && !shallow(merged.get(key), meta)) conflicts.add(key);
    merged.set(key, meta);
  }
  return {
    metaMap: Object.fromEntries(merged),
    rowCount: results.reduce((sum, { rowCount }) => sum + rowCount, 0),
    errors: results.flatMap(({ errors }) => errors),
    conflicts: [...conflicts],
  };
}

/** With their folders, where there are several: the files often have one name. */
export function csvNames(csv: FolderCsv[]): string {
  const names = csv.flatMap(({ folder, filenames }) => {
    const prefix = csv.length > 1 ? `${fileNameOf(folder.slice(0, -1))}/` : "";
    return filenames.map((filename) => prefix + filename);
  });
  return names.join("、");
}
