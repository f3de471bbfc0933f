import { hostedModelUrl } from "./model-hosting";

/** Applies to each of the two files. */
export const SEGMENT_MODEL_MAX_BYTES = 300 * 1024 * 1024;

export interface SegmentModelFileSpec {
  /** The file's name in the folder "segment" of the user-data folder. */
  readonly file: string;
  readonly label: string;
  readonly url: string;
  /** The expected digest in lower-case hex; "" leaves the download unverified. */
  readonly sha256: string;
}

const MOBILE_SAM_REVISION = "0d3b403339b4674a82493d5e97964dd78089ddc8";

/** The two halves of MobileSAM, in the order in which they are downloaded. */
export const SEGMENT_BUILTIN_MODELS: Readonly<Record<"encoder" | "decoder", SegmentModelFileSpec>> = {
  encoder: {
    file: "mobile_sam_image_encoder.onnx",
    label: "MobileSAM 图像编码器",
    url: hostedModelUrl("Acly/MobileSAM", "mobile_sam_image_encoder.onnx", MOBILE_SAM_REVISION),
    sha256: "580f5fb648ea1062c0aabc26217aed56921985f03f0cbbd852bba81d760cc749",
  },
  decoder: {
    file: "sam_mask_decoder_single.onnx",
    label: "MobileSAM 掩码解码器",
    url: hostedModelUrl("Acly/MobileSAM", "sam_mask_decoder_single.onnx", MOBILE_SAM_REVISION),
    sha256: "93915fc7c993ab9d59ab8c9ccd3bce37f7509c81ab4150a74abd4d2abbd8570d",
  },
};
