// libvips says in English, and in the words of each codec, why it cannot read a picture.

import { AppError, errorMessage } from "@shared/errors";

/** Encoders' complaints begin like the decoders', so a codec's name alone is no sign. */
const FAULTS = [
  {
    sign: /exceeds pixel limit/,
    code: "E_IMAGE_TOO_LARGE",
    sentence: "图片像素过多，超过 2.68 亿像素（约 16383×16383）的上限，请缩小后再试",
  },
  {
    sign: /premature end of (JPEG|input)|unexpected end of file/i,
    code: "E_IMAGE_DAMAGED",
    sentence: "图片文件不完整，可能没有下载或复制完，请重新获取原图",
  },
  {
    sign: /tiff2vips: .*(not supported|not configured)/,
    code: "E_PARAM",
    sentence: "这种存储方式的 TIFF 无法读取，请另存为 PNG 后再试",
  },
  {
    sign: /corrupt|libpng read error|webp2vips|tiff2vips|heif: Invalid input|due to failOn|unsupported image format/i,
    code: "E_IMAGE_DAMAGED",
    sentence: "图片文件已损坏或不完整，无法读取，请重新获取原图",
  },
] as const;

/** The error with the sentence that the seller will read; any other trouble stays as it is. */
export function wordDecodeError(error: unknown): unknown {
  const fault = FAULTS.find(({ sign }) => sign.test(errorMessage(error)));
  return fault ? new AppError(fault.code, fault.sentence) : error;
}
