import { taskSignal } from "@main/services/task";
import { errorMessage } from "@shared/errors";
import type { CloudReply } from "./request";

const LIMIT = 3;

/** What may be wrong with the picture: its form, its size, or what it shows. */
const STATUSES_OF_ONE_PICTURE = [400, 413, 415, 422];
/** Some vendors answer an account in debt, or a service that was never ordered, with 400 as well. */
const ACCOUNT_REFUSED = /access ?denied/i;

/** The service works, and has something against this one picture. */
export class PictureRefusedError extends Error {}

/** Nothing more is sent, whatever the picture. */
export class CloudGivenUpError extends Error {}

/**
 * Ends a task's use of a service after a few failures in a row: a wrong key is wrong for every picture, and an
 * answer that is of no use costs as much as a good one.
 */
export class FailureLimit {
  /** Those since the last success. The next task may find the service awake, or the bill paid. */
  private readonly failuresByTask = new WeakMap<AbortSignal, unknown[]>();

  /** Runs what gets the service's answer for one picture. */
  async run<Answer>(work: () => Promise<Answer>): Promise<Answer> {
    this.throwIfReached();
    const task = taskSignal();
    // Somebody waits for this one answer.
    if (!task) return work();

    // A slow failure says nothing against a service that has answered for another picture meanwhile.
    const failures = this.failuresByTask.get(task) ?? [];
    this.failuresByTask.set(task, failures);
    try {
      const answer = await work();
      this.failuresByTask.delete(task);
      return answer;
    } catch (error) {
      if (!(error instanceof PictureRefusedError)) failures.push(error);
      throw error;
    }
  }

  /** Before work on a picture that would not be sent. */
  throwIfReached(): void {
    const task = taskSignal();
    const failures = (task && this.failuresByTask.get(task)) ?? [];
    if (failures.length < LIMIT) return;
    const reason = errorMessage(failures.at(-1));
    throw new CloudGivenUpError(
      `云端服务连续几次没有成功，已停止发送，请检查密钥、余额和网络后重试。原因：${reason}`,
    );
  }
}

/** For a reply that is no success. */
export function refusal({ status, body }: CloudReply, message: string): Error {
  const isOfOnePicture = STATUSES_OF_ONE_PICTURE.includes(status) && !ACCOUNT_REFUSED.test(String(body));
  return isOfOnePicture ? new PictureRefusedError(message) : new Error(message);
}
