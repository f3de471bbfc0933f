// The nodes that are an image tool's ordinary task.

import { CompressTask } from "@main/modules/compress";
import { RemoveBgTask } from "@main/modules/removebg";
import { SuperResTask } from "@main/modules/superres";
import { type Task, taskManager } from "@main/services/task";
import type {
  BatchParams,
  BatchSummary,
  CompressParams,
  RemoveBgParams,
  SuperResParams,
} from "@shared/types";
import { leaveBehind, type NodeAdapter, requireImagePaths } from "./adapter";

/**
 * The destructured defaults apply only to absent settings: a config without thresholdBytes gives
 * 500 * 1024 = 512000 bytes, while a stored 0 stays 0.
 */
export const compressAdapter = toolAdapter<CompressParams>(
  (batch, { thresholdBytes = 500 * 1024 }) => new CompressTask({ ...batch, thresholdBytes }),
);

export const removebgAdapter = toolAdapter<RemoveBgParams>(
  (
    batch,
    { alphaCutoff = 0, featherPx = 0, background = { kind: "transparent" }, format = "png", jpgQuality },
  ) => new RemoveBgTask({ ...batch, alphaCutoff, featherPx, background, format, jpgQuality }),
);

export const superresAdapter = toolAdapter<SuperResParams>(
  (batch, { scale = 2, mode = "upscale", format = "png", jpgQuality }) =>
    new SuperResTask({ ...batch, scale, mode, format, jpgQuality }),
);

/**
 * Builds the adapter that the three constants above share. As a function declaration it is
 * hoisted, so they can call it while the module is still loading.
 */
function toolAdapter<Params extends BatchParams>(
  createTask: (batch: BatchParams, config: Partial<Params>) => Task<BatchSummary>,
): NodeAdapter {
  // The cast checks nothing at run time, so each createTask has to cope with any setting being
  // absent.
  return {
    async run(context) {
      const { outputDir, config } = context;
      const options = config as Partial<Params>;
      const paths = await requireImagePaths(context, { anySize: true });
      const task = createTask({ paths, outputDir, filenameTemplate: options.filenameTemplate }, options);
      // Waits for the submitted task's summary before the node ends, then hands the batch's
      // failures to leaveBehind.
      leaveBehind(context, (await context.follow(taskManager.submit(task))).failed);
    },
  };
}
