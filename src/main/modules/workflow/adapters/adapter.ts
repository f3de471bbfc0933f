import { libraryService } from "@main/services/library";
import { logWarn } from "@main/services/logger";
import type { NodeWaitHandle, ScannedFile, WorkflowDef, WorkflowNodeDef } from "@shared/types";

/** Joins a module to the engine. Whatever it throws fails the node, with the message as its error. */
export interface NodeAdapter {
  /** Nothing when the node is done, a handle when it waits for a decision. */
  run(context: NodeContext & { setStats(stats: string): void }): Promise<NodeWaitHandle | undefined>;
  /** Writes the output of a node that has waited, and gives its stats. */
  finalize?(context: NodeContext & { waitHandle?: NodeWaitHandle }, decision: unknown): Promise<string>;
}

export interface NodeContext {
  runId: string;
  nodeId: string;
  inputDir: string;
  /** Exists, and is empty when the node starts. The images on its first level are the next node's input. */
  outputDir: string;
  config: WorkflowNodeDef["config"];
  workflow: WorkflowDef;
  node: WorkflowNodeDef;
}

/** The images on the folder's first level, of which there must be some. */
export async function requireImages(inputDir: string): Promise<ScannedFile[]> {
  const { files, skippedFiles } = await libraryService.scanImages(inputDir);
  // An upscaled design can outgrow the limit between two nodes, where nobody is looking.
  for (const { filename, reason } of skippedFiles) {
    if (reason === "oversize") logWarn("MAIN", `[workflow] 文件超过大小上限，未处理: ${filename}`);
  }
  if (files.length === 0) throw new Error("输入目录没有图片");
  return files;
}

export async function requireImagePaths(inputDir: string): Promise<string[]> {
  return (await requireImages(inputDir)).map(({ path }) => path);
}
