/*
 * Measures how long a partner takes to connect to, refresh from and leave a host of 100,000
 * images, and how long either side is blocked meanwhile. The partner's own library is built first
 * and closed, then the host's is opened in this process and served. One visit starts without a
 * library, the other with the prepared one.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { startApp } from "@kit/app";
import { afterTest } from "@kit/cleanup";
import { installTestShell } from "@kit/shell";
import { getToken, serverAppDeps } from "@main/server-host/deps";
import { dbService } from "@main/services/db";
import { vectorStore } from "@main/services/vector";
import { buildServerApp, LanServerHost } from "@server/index";
import { buildBigLibrary, designVector } from "./big-library";
import { collectGarbage, formatMs, heading, measure, report, reportTime } from "./tools";

const large = buildBigLibrary({ vectors: true });
// Other vectors than the host's under the same ids, as two real libraries have.
vectorStore.bulkUpsert(large.imageIds.map((imageId) => ({ imageId, vec: designVector(imageId + 100_000) })));
// The service holds one database at a time here, and the partner later opens this one from its own
// process.
dbService.close();

// This process is the host, so that its thread can be watched; the partners are real applications.
buildBigLibrary({ vectors: true, userDataDir: installTestShell().info.userDataDir });
const deps = serverAppDeps();
const host = new LanServerHost(() => {});
// Port 0 lets the system pick a free port, which is why the address is put together only after the
// start.
await host.start(await buildServerApp(deps), { port: 0 });
afterTest(() => host.stop());
const address = { baseUrl: `http://127.0.0.1:${host.port}`, token: getToken() };
// Building two libraries leaves much garbage, whose collection could otherwise fall into a
// measured step and count as a block of the host.
collectGarbage();

heading("A host of 100,000 images with vectors");
await reportTime("the last page of 500 vectors", () => deps.exportVectorPage(99_500, 500), 100);
await reportVisit("A partner without a library");
await reportVisit("A partner with 100,000 images of its own", large.userDataDir);

async function reportVisit(title: string, userData?: string): Promise<void> {
  const partner = await startApp({ userData });
  // The step is a request already under way when it gets here. The partner's watch starts first
  // without being awaited, so both sides are observed during the same step.
  const reportStep = async (what: string, step: Promise<unknown>, aim?: string) => {
    const partnerBlockMs = longestWait(step, () => partner.request("remote:status"));
    const { totalMs, longestBlockMs } = await measure(() => step);
    report(what, formatMs(totalMs), aim);
    report(
      "  longest block of the host, and of the partner",
      `${formatMs(longestBlockMs)}, ${formatMs(await partnerBlockMs)}`,
    );
  };

  heading(title);
  await reportStep("connect", partner.request("remote:connect", address), "aim: under 30 s");
  await reportStep("refresh", partner.request("remote:refresh-snapshot"));
  await reportStep("disconnect", partner.request("remote:disconnect"));
  await partner.stop();
}

/** The longest that `ask` took while the step lasted. */
async function longestWait(step: Promise<unknown>, ask: () => Promise<unknown>): Promise<number> {
  let longestMs = 0;
  // Asks the partner again about 5 ms after each answer until the step ends. Answers after 3, 140
  // and 4 ms give 140. The figure includes the round trip, and it stays 0 if the step is over
  // before the first question. A failed step ends the loop with its error.
  while (await Promise.race([step.then(() => false), sleep(5, true)])) {
    longestMs = Math.max(longestMs, (await measure(ask)).totalMs);
  }
  return longestMs;
}
