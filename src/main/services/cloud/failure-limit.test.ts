import { gate } from "@kit/tasks";
import { runWithSignal } from "@main/services/task/signal";
import { expect, it } from "vitest";
import { FailureLimit, refusal } from "./failure-limit";

/** What becomes of pictures that a service answers in turn with these statuses and bodies. */
function send(limit: FailureLimit, ...answers: [status: number, body?: string][]): Promise<string[]> {
  return runWithSignal(new AbortController().signal, async () => {
    const outcomes: string[] = [];
    for (const [status, body = ""] of answers) {
      const reply = { ok: status === 200, status, contentType: "", body: Buffer.from(body) };
      const answer = async () => {
        if (!reply.ok) throw refusal(reply, `HTTP ${status}`);
        return "done";
      };
      outcomes.push(await limit.run(answer).catch(({ message }) => message));
    }
    return outcomes;
  });
}

it("sends nothing more in a task after three failures in a row, and says why", async () => {
  const limit = new FailureLimit();

  expect(await send(limit, [401], [403], [200], [401], [403], [402], [200])).toEqual([
    ...["HTTP 401", "HTTP 403", "done", "HTTP 401", "HTTP 403", "HTTP 402"],
    "云端服务连续几次没有成功，已停止发送，请检查密钥、余额和网络后重试。原因：HTTP 402",
  ]);
  expect(await send(limit, [200])).toEqual(["done"]);
});

it("tells pictures that are refused from an account that is", async () => {
  const debt =
    '{"code":"Arrearage","message":"Access denied, please make sure your account is in good standing."}';

  expect((await send(new FailureLimit(), [400], [413], [422], [400], [200])).at(-1)).toBe("done");
  expect((await send(new FailureLimit(), [400, debt], [400, debt], [400, debt], [200])).at(-1)).toContain(
    "已停止发送",
  );
});

it("counts no failure that took longer than another picture's success", async () => {
  const limit = new FailureLimit();
  await runWithSignal(new AbortController().signal, async () => {
    const answer = gate();
    const failure = answer.opened.then(() => Promise.reject(new Error("busy")));
    const slow = [1, 2, 3].map(() => limit.run(() => failure));
    await limit.run(async () => "done");
    answer.open();
    await Promise.allSettled(slow);

    expect(await limit.run(async () => "done")).toBe("done");
  });
});
