/*
 * Finds the picture that a record names and determines its SHA-256. The path is checked as text,
 * then looked up in the package, and the file is hashed last. Problems are reported to the record,
 * and the fields that could not be established stay null.
 */
import { join } from "node:path";
import { hashService } from "@main/services/hash";
import type { RiskKind } from "@shared/types";
import { isStrictlyInside } from "../library/risk-images";
import type { Report } from "./issues";
import { findInPackage, isSafeRelative } from "./paths";

export interface RecordImage {
  /** As the record writes it, below the package's image folder. */
  imageRelative: string | null;
  /** Null when the file is not in the package. */
  imagePath: string | null;
  /** Of the file, or what a record without one declares. */
  imageSha256: string | null;
}

interface Declared {
  kind: RiskKind | null;
  image: string | null;
  sha256: string | null;
}

const NO_IMAGE: RecordImage = { imageRelative: null, imagePath: null, imageSha256: null };

export async function readRecordImage(
  { kind, image, sha256 }: Declared,
  root: string,
  imageRoot: string,
  report: Report,
): Promise<RecordImage> {
  // A digest can stand without a picture, except in a text record, where it is ignored.
  if (!image)
    return { ...NO_IMAGE, imageSha256: sha256 && kind !== "text" ? readDigest(sha256, report) : null };
  if (!isSafeRelative(image)) {
    report("E_IMAGE_PATH_ESCAPE", "图片路径必须是包内相对路径（禁止绝对路径、盘符、..）", "image");
    return NO_IMAGE;
  }

  // On Windows a backslash can still lead out of the image folder.
  const imagePath = await findInPackage(root, imageRoot, image);
  if (!imagePath || !isStrictlyInside(join(root, imageRoot), imagePath)) {
    report("E_IMAGE_MISSING", `包内找不到图片：${image}`, "image");
    // The written path is kept, which is how the preview recognizes a missing picture and counts
    // it.
    return { ...NO_IMAGE, imageRelative: image };
  }
  return { imageRelative: image, imagePath, imageSha256: await verifiedDigest(imagePath, sha256, report) };
}

async function verifiedDigest(
  imagePath: string,
  declared: string | null,
  report: Report,
): Promise<string | null> {
  // A malformed digest ends the check before the file is read. Without a declared one, the file's
  // own is used; if the two differ, neither is returned.
  const expected = declared && readDigest(declared, report);
  if (declared && !expected) return null;

  const actual = await hashService.sha256(imagePath);
  if (!expected || expected === actual) return actual;
  report("E_IMAGE_HASH_MISMATCH", "声明的 sha256 与图片实际内容不一致", "image_sha256");
  return null;
}

function readDigest(text: string, report: Report): string | null {
  if (/^[0-9a-f]{64}$/i.test(text)) return text.toLowerCase();
  report("E_ENUM_INVALID", "image_sha256 必须是 64 位小写 hex", "image_sha256");
  return null;
}
