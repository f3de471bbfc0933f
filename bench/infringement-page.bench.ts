// The results screen in a real browser, at its worst: every finding has a reason of its own.
import { startApp } from "@kit/app";
import { makeImages } from "@kit/images";
import { testFinding, testResult, testSummary } from "@kit/infringement-results";
import { openPage } from "@kit/page";
import { installTestShell } from "@kit/shell";
import { tempDir } from "@kit/temp";
import * as riskStore from "@main/modules/infringement/risk-store";
import { dbService } from "@main/services/db";
import type { Locator } from "playwright-core";
import { formatMs, heading, report } from "./tools";

const COUNT = 2000;

/**
 * The batch is written and its database closed before the application opens the same folder.
 */
const app = await startApp({ userData: await prepareBatch() });
await app.request("settings:set", { libraryRoot: tempDir() });
await app.request("first-run:complete-onboarding", {});
const page = await openPage(app, { hash: "#/infringement", size: { width: 1920, height: 1080 } });
await page.getByText("检测批次历史").click();

heading("Results screen: 2,000 findings in 2,000 groups, at 1920 × 1080");
// The locator must match a single element, which holds because the history has just one batch. The
// group cards below are many, so there the first is picked.
await reportClick("opened from the history", page.getByText("查看结果"));
// Compared with the 2,000 groups, this shows how many cards the page holds at once.
report("  group cards drawn", String(await page.getByRole("article").count()));
await reportClick("a group expanded", page.getByText("展开图片").first());
for (const view of ["列表", "表格", "网格", "复核队列", "按原因分组"]) {
  await reportClick(`the view ${view}`, page.getByRole("radio", { name: view }));
}

/**
 * Saves a finished batch straight into the database, so no check has to run. Each result has its
 * own entry id, title and picture, from which the 2,000 separate groups come.
 */
async function prepareBatch(): Promise<string> {
  const { userDataDir } = installTestShell().info;
  const paths = await makeImages(tempDir(), COUNT, { width: 64 });
  const items = paths.map((path, entryId) =>
    testResult(`图案${entryId}`, {
      path,
      conclusion: "high",
      findings: [testFinding({ entryId, entryImage: path })],
    }),
  );
  dbService.init(userDataDir);
  riskStore.saveDetectionBatch(testSummary(items));
  dbService.close();
  return userDataDir;
}

/** Until the screen has been drawn; measured inside the page, so that the driver's delays are not counted. */
async function reportClick(what: string, control: Locator): Promise<void> {
  // Opening the history entry waits here until the dialog exists. For later clicks it is already
  // open, so the loop ends after one frame.
  const ms = await control.evaluate(async (element: HTMLElement) => {
    const start = performance.now();
    element.click();
    do await new Promise(requestAnimationFrame);
    while (!document.querySelector("[role=dialog]"));
    // A frame callback runs before the browser paints. The timer fires in a later task, so layout
    // and painting of that frame normally fall inside the measured time.
    await new Promise((resolve) => setTimeout(resolve));
    return performance.now() - start;
  });
  report(what, formatMs(ms));
}
