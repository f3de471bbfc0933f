/*
 * Types the requests that report on embedding, fetch and select its models and rebuild the
 * vectors. The order matters: download a model's files, select it, then rebuild, which runs as a
 * task.
 */
import type {
  CapabilityStatus,
  EmbeddingCapability,
  EmbeddingModelStatus,
  VectorSpaceStatus,
} from "@shared/types";
import type { DownloadedModel } from "./results";

export interface EmbeddingChannels {
  "capabilities:status": { args: []; result: CapabilityStatus };

  "embedding:download-model": { args: [{ url?: string }]; result: DownloadedModel };
  "embedding:pick-model-file": { args: []; result: string | null };
  "embedding:models": { args: []; result: EmbeddingModelStatus[] };
  "embedding:download-model-file": {
    /**
     * One request fetches one file, so a model that needs several takes several requests.
     */
    args: [{ modelId: string; kind: "vision" | "text" | "vocab" | "merges" }];
    result: DownloadedModel;
  };
  /** The tier's vision file must be ready; the library's vectors need a rebuild afterwards. */
  "embedding:select-model": { args: [{ modelId: string }]; result: EmbeddingCapability };
  "embedding:rebuild-vectors": { args: []; result: { taskId: string } };
  "embedding:vector-status": { args: []; result: VectorSpaceStatus };
}
