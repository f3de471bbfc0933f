// One category with 2,000 groups, on a seller's laptop: a small window and a quarter of this processor's speed.
import { startApp } from "@kit/app";
import { openPage } from "@kit/page";
import { installTestShell } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { dbService } from "@main/services/db";
import type { Locator } from "playwright-core";
import { formatMs, heading, report } from "./tools";

const GROUP_COUNT = 2000;

const app = await startApp({ userData: prepareGroups() });
await app.request("settings:set", { libraryRoot: tempDir() });
await app.request("first-run:complete-onboarding", {});
const page = await openPage(app, { hash: "#/gallery", size: { width: 1366, height: 768 } });
page.setDefaultTimeout(120_000);
const button = (name: string) => page.getByRole("button", { name, exact: true });

heading(`Pages: ${GROUP_COUNT} groups in one category, at 1366 × 768 and a quarter of the speed`);
await button("店铺A").click();
await button("品类T").waitFor();
const session = await page.context().newCDPSession(page);
await session.send("Emulation.setCPUThrottlingRate", { rate: 4 });

const CARDS = "[aria-label=分组]";
await reportStep("the category's cards", button("品类T"), CARDS);
await reportStep("  a letter typed above them", page.getByLabel("搜索分组"), CARDS, "7");
// By its text: to go through the roles of thousands of cards takes the driver minutes.
await reportStep("the filter by group", page.getByLabel("筛选").getByText("分组"), "[aria-label^=在]");

const TREE = "[aria-label=图库结构]";
await page.evaluate(() => window.location.assign("#/settings?edit=category&categoryId=1"));
await page.locator(TREE).getByLabel("收起").last().click();
await reportStep("the branch in the settings' tree", page.locator(TREE).getByLabel("展开"), TREE);
await reportStep("  a letter typed above it", page.getByLabel("搜索店铺"), TREE, "7");

function prepareGroups(): string {
  const { userDataDir } = installTestShell().info;
  dbService.init(userDataDir);
  const { connection } = dbService;
  connection.exec("INSERT INTO stores (name, code) VALUES ('店铺A', 'A')");
  connection.exec("INSERT INTO categories (store_id, name, code) VALUES (1, '品类T', 'T')");
  const insertGroup = connection.prepare("INSERT INTO groups (store_id, category_id, name) VALUES (1, 1, ?)");
  dbService.transaction(() => {
    for (let number = 1; number <= GROUP_COUNT; number++)
      insertGroup.run(`分组${`${number}`.padStart(4, "0")}`);
  });
  dbService.close();
  return userDataDir;
}

/** Clicks the control or types a digit into it, until the area begins with the first group or the first match. */
async function reportStep(what: string, control: Locator, area: string, digit?: string): Promise<void> {
  await page.waitForTimeout(500);
  const ms = await control.evaluate(
    async (element: HTMLElement, { area, digit }) => {
      const start = performance.now();
      if (digit) {
        // React does not notice a value that is set through the element's own property.
        Reflect.set(Object.getPrototypeOf(element), "value", digit, element);
        element.dispatchEvent(new Event("input", { bubbles: true }));
      } else element.click();

      const firstGroup = () => document.querySelector<HTMLElement>(`${area} [title^=分组0]`)?.title;
      do await new Promise(requestAnimationFrame);
      while (firstGroup() !== `分组000${digit ?? 1}`);
      await new Promise((resolve) => setTimeout(resolve));
      return performance.now() - start;
    },
    { area, digit },
  );
  report(what, formatMs(ms));
}
