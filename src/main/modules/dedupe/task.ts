import { holdStageDir } from "@main/services/staging";
import { type SubmittedTask, type Task, type TaskContext, taskManager } from "@main/services/task";
import type { DedupeParams, DedupeResult } from "@shared/types";
import { DedupePipeline } from "./pipeline";
import { dedupeService } from "./service";

/** A run that fails or is cancelled leaves the previous result where it is. */
export class DedupeTask implements Task<DedupeResult> {
  readonly type = "dedupe";

  constructor(private readonly params: DedupeParams) {}

  async run(ctx: TaskContext): Promise<DedupeResult> {
    const result = await new DedupePipeline(this.params).run(ctx);
    dedupeService.holdResult(result, this.params.folder);
    return result.legacy;
  }
}

/** A staging folder is kept from the sweeper until the task has ended, however long it waits and runs. */
export function submitDedupeTask(params: DedupeParams): SubmittedTask<DedupeResult> {
  const release = holdStageDir(params.folder);
  const submitted = taskManager.submit(new DedupeTask(params));
  submitted.promise.then(release, release);
  return submitted;
}
