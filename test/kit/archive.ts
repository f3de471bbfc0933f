import { statSync } from "node:fs";
import { join } from "node:path";
import { hashService } from "@main/services/hash";
import { libraryService } from "@main/services/library";
import { openTestDb, type Row, rowsOf } from "./db";
import { makeImage } from "./images";

/**
 * After `useLibraryRoot`: inserts an image row (see `insertRows`) with its home placement, and draws its
 * file, a picture of its own for each id. Returns the stored path. The counters are left as they are.
 */
export async function archiveDesign(image: Row & { id: number }): Promise<string> {
  const db = openTestDb({ images: [image], placements: [{ image_id: image.id }] });
  const { file_path } = rowsOf<{ id: number; file_path: string }>(db, "images").find(
    ({ id }) => id === image.id,
  )!;
  const file = await makeImage(join(libraryService.root(), file_path), { seed: image.id });
  db.connection
    .prepare("UPDATE images SET file_hash = ?, size_bytes = ? WHERE id = ?")
    .run(await hashService.sha256(file), statSync(file).size, image.id);
  return file_path;
}
