import type { WorkflowModuleId, WorkflowRun } from "@shared/types";

export const MODULE_LABELS: Record<WorkflowModuleId, string> = {
  dedupe: "去重",
  infringement: "侵权自检",
  convert: "裁剪尺寸",
  removebg: "一键抠图",
  superres: "高清放大",
  compress: "图片压缩",
  import: "入库",
};

/** What a node reads: the folder of the last node before it that is done, else the source. */
export function inputDirOf({ nodeStates, sourceDir }: WorkflowRun, position: number): string {
  const before = nodeStates.slice(0, position);
  return before.findLast(({ status, outputDir }) => status === "done" && outputDir)?.outputDir ?? sourceDir;
}
