import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { startApp } from "@kit/app";
import { loggedMessages } from "@kit/log";
import { tempDir } from "@kit/temp";
import { expect, it } from "vitest";

const STRAY_FAILURES = `
  const timer = setInterval(() => {
    if (process.listenerCount("uncaughtException") === 0) return;
    clearInterval(timer);
    setTimeout(() => Promise.reject("没人等待"));
    throw new Error("没人捕获");
  }, 10);`;

it("logs the errors that nothing caught, and goes on answering", async () => {
  const script = join(tempDir(), "stray-failures.cjs");
  writeFileSync(script, STRAY_FAILURES);

  const app = await startApp({ env: { NODE_OPTIONS: `--require ${JSON.stringify(script)}` } });

  await expect
    .poll(() => loggedMessages("ERROR", app.userData))
    .toEqual(["未捕获异常: 没人捕获", "未处理的 Promise 拒绝: 没人等待"]);
  expect(await app.request("remote:status")).toMatchObject({ mode: "local" });
});
