import { TaskCancelledError } from "@main/services/task";
import { runWithSignal } from "@main/services/task/signal";
import { expect, it, vi } from "vitest";
import { askCloud, type CloudRequest } from "./request";

const waits = vi.hoisted((): number[] => []);
vi.mock("node:timers/promises", () => ({ setTimeout: async (ms: number) => void waits.push(ms) }));

const NO_LINE = -1;

/** Answers with these statuses in turn, the last one for ever; 0 is no answer at all. */
function service(...statuses: number[]) {
  const requests: RequestInit[] = [];
  const fetch = async (_url: string, init: RequestInit) => {
    requests.push(init);
    const status = (statuses.length > 1 ? statuses.shift() : statuses[0]) ?? 0;
    if (status === NO_LINE) throw new TypeError("fetch failed");
    return status === 0 ? silence(init.signal!) : new Response("said", { status });
  };
  const ask = (options: Partial<CloudRequest> = {}) =>
    askCloud({ url: "https://cloud.example", prepare: () => ({}), limitSeconds: 0.01, fetch, ...options });
  return { ask, requests };
}

function silence(signal: AbortSignal): Promise<never> {
  return new Promise((_, reject) => signal.addEventListener("abort", () => reject(signal.reason)));
}

it("asks a busy service again, with a new signature each time", async () => {
  const { ask, requests } = service(429, 503, 200);
  let attempt = 0;

  const reply = await ask({ prepare: () => ({ body: `signed ${++attempt}` }) });

  expect([reply.status, String(reply.body)]).toEqual([200, "said"]);
  expect(requests.map(({ body }) => body)).toEqual(["signed 1", "signed 2", "signed 3"]);
});

it("gives the last refusal after a minute of longer and longer waits", async () => {
  waits.length = 0;
  const { ask } = service(429);

  expect(await ask()).toMatchObject({ ok: false, status: 429 });

  const waited = waits.reduce((sum, ms) => sum + ms);
  expect(waited).toBeGreaterThan(30_000);
  expect(waited).toBeLessThanOrEqual(60_000);
});

it("collects what is paid for over a failing network", async () => {
  const { ask } = service(0, 0, 0, 0, 200);
  const task = new AbortController().signal;

  expect(await runWithSignal(task, () => ask({ isPaidFor: true }))).toMatchObject({ status: 200 });
});

it("waits for a line that was there before in the task, and for no other", async () => {
  const { ask } = service(NO_LINE, 200, NO_LINE, NO_LINE, 200);

  await runWithSignal(new AbortController().signal, async () => {
    await expect(ask()).rejects.toThrow("fetch failed");
    expect([await ask(), await ask()]).toMatchObject([{ status: 200 }, { status: 200 }]);
  });
});

it("waits a minute for a line that stays away, and not once more for each picture", async () => {
  const { ask, requests } = service(200, NO_LINE);

  await runWithSignal(new AbortController().signal, async () => {
    await ask();
    await expect(ask()).rejects.toThrow("fetch failed");
    const attempts = requests.length;
    await expect(ask()).rejects.toThrow("fetch failed");
    expect([attempts > 4, requests.length]).toEqual([true, attempts + 1]);
  });
});

it("blames a key that can't be sent, and not the service", async () => {
  const { ask, requests } = service(200);
  const prepare = () => ({ headers: { authorization: "Bearer 密钥：sk-1" } });

  await runWithSignal(new AbortController().signal, async () => {
    for (let picture = 0; picture < 4; picture++)
      await expect(ask({ prepare })).rejects.toThrow("请重新复制");
  });

  expect(requests).toHaveLength(0);
});

it("ends with the task that is cancelled", async () => {
  const task = new AbortController();
  const { ask } = service(0);

  const asking = runWithSignal(task.signal, () => ask({ limitSeconds: 60 }));
  setTimeout(() => task.abort(new TaskCancelledError()), 20);

  await expect(asking).rejects.toThrow(TaskCancelledError);
});
