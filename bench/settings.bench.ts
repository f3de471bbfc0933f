/*
 * Fills a big library up to 20 stores with at least 10 categories each, opens the settings on the
 * first store and times two things in the page: showing the structure tree again, and renaming the
 * store until the tree has the new name.
 */
import { startApp } from "@kit/app";
import { openPage } from "@kit/page";
import { dbService } from "@main/services/db";
import { buildBigLibrary } from "./big-library";
import { heading, reportTime } from "./tools";

heading("The structure tree in the window: 20 stores, 200 categories, 100,000 images");
const { userDataDir } = buildBigLibrary();
// The application opens the same database in the next step.
dbService.close();
const app = await startApp({ userData: userDataDir });
await app.request("first-run:complete-onboarding", {});

for (let count = (await app.request("stores:list")).length; count < 20; count++) {
  await app.request("stores:create", { name: `店铺 ${count}` });
}
for (const { id: storeId } of await app.request("stores:list")) {
  for (let count = (await app.request("categories:list", { storeId })).length; count < 10; count++) {
    await app.request("categories:create", { storeId, name: `品类 ${count}` });
  }
}

const page = await openPage(app, { hash: "#/settings?edit=store&storeId=1" });
const tree = page.getByRole("list", { name: "图库结构" });
await tree.getByTitle("店铺A（A）").waitFor();

async function reopen(): Promise<void> {
  await page.getByRole("radio", { name: "图库位置" }).dispatchEvent("click");
  await page.getByRole("radio", { name: "图库结构" }).dispatchEvent("click");
  await tree.getByTitle("店铺A（A）").waitFor();
}
await reportTime("open", reopen, 500);

/**
 * A new name for each run, or the wait would be met by the name that is already there.
 */
let renamings = 0;
async function rename(): Promise<void> {
  const name = `新名字 ${++renamings}`;
  await page.getByLabel("店铺名称").fill(name);
  await page.getByRole("button", { name: "保存", exact: true }).dispatchEvent("click");
  await tree.getByTitle(`${name}（A）`).waitFor();
}
// Stays last: reopening waits for the title 店铺A（A）, which the first renaming replaces.
await reportTime("save a change and refresh", rename, 500);
