// Alibaba's service takes the picture as a task, which is then asked for its state until it has ended.

import { jsonWithBase64 } from "@main/lib/base64-json";
import {
  type CloudAccess,
  isBusy,
  PictureRefusedError,
  parseAnswer,
  refusal,
  waitInTask,
} from "@main/services/cloud";
import { type CloudJob, dataUriPrefix, decodeImageRef, quote, send, textAt } from "./http";

const POLL_INTERVAL_MS = 2000;
/** The service takes two new tasks a second. */
const SUBMISSION_INTERVAL_MS = 600;

let nextSubmissionAt = 0;

/** A task that was taken is paid for, however long it waits there for its turn. */
export async function runDashScopeTask(job: CloudJob): Promise<Buffer> {
  await waitForSubmission();
  const taskId = await createTask(job);
  for (;;) {
    await waitInTask(POLL_INTERVAL_MS);
    const resultUrl = await queryTask(taskId, job.access);
    if (resultUrl) return decodeImageRef(resultUrl);
  }
}

async function waitForSubmission(): Promise<void> {
  const now = performance.now();
  const submitAt = Math.max(now, nextSubmissionAt);
  nextSubmissionAt = submitAt + SUBMISSION_INTERVAL_MS;
  await waitInTask(submitAt - now);
}

async function createTask({ access, modelName, image }: CloudJob): Promise<string> {
  const body = await jsonWithBase64(image, (base64) => ({
    model: modelName,
    input: {
      function: "super_resolution",
      prompt: "图像超分。",
      base_image_url: dataUriPrefix(image) + base64,
    },
    // Also for a larger scale, which is reached by stretching the result.
    parameters: { upscale_factor: 2, n: 1 },
  }));
  const headers = { "Content-Type": "application/json", ...headersOf(access) };
  const answer = await send({
    url: urlOf("services/aigc/image2image/image-synthesis", access),
    prepare: () => ({ method: "POST", headers, body }),
  });
  if (!answer.ok) {
    const said = quote(answer.body, 200, access);
    throw refusal(answer, `DashScope 创建任务失败 (HTTP ${answer.status}): ${said}`);
  }
  const taskId = textAt(parseAnswer(answer.body), "output.task_id");
  if (!taskId) throw new Error(`DashScope 创建任务响应异常: ${quote(answer.body, 300, access)}`);
  return taskId;
}

/** The address of the result, or null while the task is under way, or while nobody but a proxy answers. */
async function queryTask(taskId: string, access: CloudAccess): Promise<string | null> {
  const url = urlOf(`tasks/${encodeURIComponent(taskId)}`, access);
  const prepare = () => ({ headers: headersOf(access) });
  const reply = await send({ url, prepare, isPaidFor: true }).catch(() => null);
  if (!reply || isBusy(reply)) return null;
  const { ok, status, body } = reply;
  if (!ok) throw new Error(`DashScope 查询任务失败 (HTTP ${status}): ${quote(body, 200, access)}`);

  let json: unknown;
  try {
    json = parseAnswer(body);
  } catch {
    return null;
  }
  const field = (name: string) => textAt(json, `output.${name}`) ?? textAt(json, name);
  switch (field("task_status")) {
    case "SUCCEEDED": {
      const resultUrl = textAt(json, "output.results.0.url");
      if (!resultUrl) throw new Error(`DashScope 成功但无结果 URL: ${quote(body, 300, access)}`);
      return resultUrl;
    }
    case "FAILED":
    case "CANCELED":
      throw new PictureRefusedError(`DashScope 任务失败: ${quote(field("message") ?? body, 200, access)}`);
    case "UNKNOWN":
      throw new Error(`DashScope 任务状态异常: ${quote(body, 300, access)}`);
    default:
      return null;
  }
}

function urlOf(path: string, { endpoint }: CloudAccess): string {
  return `${endpoint.replace(/\/$/, "")}/api/v1/${path}`;
}

function headersOf({ apiKey }: CloudAccess): Record<string, string> {
  return { Authorization: `Bearer ${apiKey}`, "X-DashScope-Async": "enable" };
}
