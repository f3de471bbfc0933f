/*
 * Records a finished file swap in one transaction: the new file's columns, the removal of the old
 * vector and a change-log line. An error in one of them undoes all three and reaches the caller,
 * which can then put the old file back.
 */
import { dbService } from "@main/services/db";
import { vectorStore } from "@main/services/vector";
import type { ImageRecord } from "@shared/types";
import { logChange } from "./change-log-repo";

export type ImageFile = Pick<
  ImageRecord,
  "filePath" | "fileHash" | "width" | "height" | "format" | "sizeBytes" | "originalFilename"
>;

export function recordReplacement(image: ImageRecord, file: ImageFile): void {
  dbService.transaction(() => {
    dbService.connection
      .prepare(`
        UPDATE images SET file_path = @filePath, file_hash = @fileHash, width = @width, height = @height,
          format = @format, size_bytes = @sizeBytes, original_filename = @originalFilename,
          vector_status = 'pending'
        WHERE id = @id`)
      .run({ ...file, id: image.id });
    // The old picture's vector would go on blocking designs that resemble it.
    vectorStore.remove(image.id);
    // image still holds the values read before the update, so it supplies the old file name.
    logChange(image.id, `替换图片：原文件名 ${image.originalFilename} → ${file.originalFilename}`, "replace");
  });
}
