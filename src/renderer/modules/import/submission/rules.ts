import type { PickerValue } from "@renderer/components/structure";
import { nameInCsv } from "@renderer/lib/intake/meta-csv";
import type { UploadRename } from "@renderer/lib/intake/remote-upload";
import type { ImportOrder } from "@shared/types";
import type { ReviewRow } from "../review/rules";

export interface Uploaded {
  folder: string;
  /** Under the names by which the host knows them. */
  rows: ReviewRow[];
}

export function isComplete({ storeId, categoryId, groupId }: PickerValue): boolean {
  return storeId !== null && categoryId !== null && groupId !== null;
}

export function importOrder(rows: ReviewRow[], target: PickerValue, batchReplace: boolean): ImportOrder {
  // The task knows only the file's name, also where the CSV named it with its folder.
  const metas = rows.flatMap(({ filename, meta }) => (meta ? [[nameInCsv(filename), meta] as const] : []));
  return {
    storeId: target.storeId ?? 0,
    categoryId: target.categoryId ?? 0,
    groupId: target.groupId ?? 0,
    ...(metas.length > 0 && { metaMap: Object.fromEntries(metas) }),
    ...(batchReplace && { batchReplace }),
  };
}

/** Of "Cat.png" and "cat.png" one is renamed on its way to the host, and its metadata must follow. */
export function underUploadNames(rows: ReviewRow[], renames: UploadRename[]): ReviewRow[] {
  const uploadNames = new Map(renames.map(({ from, to }) => [from, to]));
  return rows.map((row) => ({ ...row, filename: uploadNames.get(row.filename) ?? row.filename }));
}
