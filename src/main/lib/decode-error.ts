// libvips says in English, and in the words of each codec, why it cannot read a picture.

import { AppError, errorMessage } from "@shared/errors";

/** What is left when libvips has lost the reason. Its PNG encoder adds a line of its own, which tells nothing. */
const WORDLESS = /^(Unknown error|(vips2png: unable to write to target.*\n?)+$)/;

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
  {
    sign: WORDLESS,
    code: "E_IMAGE_DAMAGED",
    sentence: "图片无法读取，文件可能已损坏，请重新获取原图",
  },
] as const;

const ATTEMPTS = 3;

/**
 * Fails with the sentence that the seller will read. libvips keeps its words in one place for all threads, and
 * whichever picture is done next clears them away: a read that has failed without a word is tried again for them.
 */
export async function readInWords<T>(read: () => Promise<T>, attempts = ATTEMPTS): Promise<T> {
  try {
    return await read();
  } catch (error) {
    if (attempts > 1 && WORDLESS.test(errorMessage(error))) return readInWords(read, attempts - 1);
    throw wordDecodeError(error);
  }
}

/** Any other trouble stays as it is. */
function wordDecodeError(error: unknown): unknown {
  const fault = FAULTS.find(({ sign }) => sign.test(errorMessage(error)));
  return fault ? new AppError(fault.code, fault.sentence) : error;
}
