import { basename, dirname } from "node:path";
import { libraryService } from "@main/services/library";
import type { SubmittedTask } from "@main/services/task";
import { MIB } from "@shared/bytes";
import { MAX_IMAGE_SIZE_BYTES } from "@shared/constants";
import type { FileFailure, NodeWaitHandle, ScannedFile, WorkflowNodeDef } from "@shared/types";

const OVERSIZE = `超过大小上限（${MAX_IMAGE_SIZE_BYTES / MIB} MB）`;

/** Of an input that a finished review knows, and whose file is gone. */
export const GONE = "文件在审核期间被移走或删除";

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
  node: WorkflowNodeDef;
  /** Waits for the task that does the work, and has it cancelled with the run. */
  follow<Result>(submitted: SubmittedTask<Result>): Promise<Result>;
  /** For work that is no task. Aborted with the run. */
  signal: AbortSignal;
  /** The inputs that go no further although nobody decided so, by file name, each with its reason. */
  leftBehind: Map<string, string>;
}

/** The images on the input folder's first level, of which there must be some. */
export async function requireImages(
  context: NodeContext,
  size?: { anySize: boolean },
): Promise<ScannedFile[]> {
  const files = await scanInput(context, size);
  if (files.length > 0) return files;
  const [inner] = (await libraryService.scanImages(context.inputDir, { firstSubdirFallback: true })).files;
  throw new Error(
    inner
      ? `输入目录没有图片，图片在下一层的「${basename(dirname(inner.path))}」里，请选择那个文件夹`
      : "输入目录没有图片",
  );
}

export async function requireImagePaths(
  context: NodeContext,
  size?: { anySize: boolean },
): Promise<string[]> {
  return (await requireImages(context, size)).map(({ path }) => path);
}

export async function scanInput(
  { inputDir, leftBehind }: NodeContext,
  size?: { anySize: boolean },
): Promise<ScannedFile[]> {
  const { files, skippedFiles } = await libraryService.scanImages(inputDir, {
    ...size,
    maxSkipped: Infinity,
  });
  // An upscaled design can outgrow the limit between two nodes, where nobody is looking.
  for (const { filename, reason } of skippedFiles) {
    if (reason === "oversize") leftBehind.set(filename, OVERSIZE);
  }
  return files;
}

export function leaveBehind({ leftBehind }: NodeContext, failures: readonly FileFailure[]): void {
  for (const { file, error } of failures) leftBehind.set(file, error);
}
