// Takes every picture of the web site and the README from the running program: npm run screenshots

import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { startApp } from "@kit/app";
import { nextFrames, openBoards } from "@kit/board-page";
import { serve } from "@kit/lan";
import { dropFiles, openPage } from "@kit/page";
import type { Page } from "playwright-core";
import sharp from "sharp";
import { PATTERNS, SHIRT_PRINTS } from "./designs";
import { drawFolder, drawFolderWithRepeats, startSellersApp } from "./library";

/**
 * Relative to the working directory, which `npm run` sets to the project's root.
 */
const PICTURES = "web/public/img";
const LOGO = "src/renderer/icon.svg";

/** The landing page reserves room for these proportions. */
const WINDOW = { width: 1280, height: 800 };
const LARGE_WINDOW = { width: 1440, height: 900 };

const app = await startSellersApp();
// One after another, because the scenes share one program and change it. `importing` adds the
// patterns to the group that `gallery` photographs, so it has to come later. The functions are
// hoisted, but the constants they use must be defined above this line.
for (const scene of [icons, gallery, duplicates, board, importing, collaboration]) await scene();

/**
 * The file names are those that the site's configuration links to in its `head`.
 */
async function icons() {
  const logo = await readFile(LOGO);
  await writeFile(join(PICTURES, "logo.svg"), logo);
  await sharp(logo).resize(32).toFile(join(PICTURES, "favicon-32.png"));
  // An iPhone rounds the corners itself, and would paint transparent ones black.
  const touchIcon = sharp(logo).resize(180).flatten({ background: "#0f766e" });
  await touchIcon.toFile(join(PICTURES, "apple-touch-icon.png"));
}

async function gallery() {
  const page = await openPage(app, { size: WINDOW });
  await page.getByText("开始图片去重").waitFor();
  await shoot(page, "manual/cover");

  await page.setViewportSize(LARGE_WINDOW);
  await enterGroup(page);
  await shoot(page, "landing/hero");

  // The gallery's button bears the name that the program gave the image, not that of the file, so
  // the name is asked for first.
  const { items } = await app.request("images:list", { search: "柴犬", limit: 1, offset: 0 });
  await press(page, items[0]!.name);
  await page.getByText("归属位置（2）").waitFor();
  await shoot(page, "landing/feature-archive");
  await page.close();
}

async function duplicates() {
  const page = await openPage(app, { hash: "#/dedupe", size: WINDOW });
  // The answer has to be ready before the click below, which opens the folder dialog.
  await app.shell.answerDialog(await drawFolderWithRepeats());
  await press(page, "选择整个文件夹", "开始自去重");
  await page.getByText("本批保留").waitFor();
  await shoot(page, "manual/step-dedup");

  await page.getByRole("button", { name: "全屏审核" }).nth(1).click();
  // Without `exact`, Playwright would accept any text that contains the letter, in either case.
  await page.getByText("L", { exact: true }).click();
  await shoot(page, "landing/feature-dedup");
  await page.close();
}

async function board() {
  const { 柴犬, 复古日落 } = SHIRT_PRINTS;
  const page = await openBoards(app, await drawFolder("杯垫图案", { ...PATTERNS, 柴犬, 复古日落 }), WINDOW);
  await shoot(page, "manual/step-board");

  await page.getByText("专家", { exact: true }).click();
  await press(page, "全选", "形状", "圆形", "形状");
  await shoot(page, "landing/feature-process");
  await page.close();
}

async function importing() {
  const folder = await drawFolder("满印图案", PATTERNS);
  // The first row is `柠檬,SKU-20400,柠檬满印短袖,柠檬图案平铺`. Its first field is the drawn file's name
  // without the extension.
  const rows = Object.keys(PATTERNS).map(
    (name, index) => `${name},SKU-2040${index},${name}满印短袖,${name}图案平铺`,
  );
  await writeFile(join(folder, "商品信息.csv"), ["文件名,产品ID,标题,元素描述", ...rows].join("\n"));

  const page = await openPage(app, { size: WINDOW });
  await enterGroup(page);
  await dropFiles(page.getByRole("main"), [folder]);
  await press(page, "开始入库");
  await page.getByText("已识别").waitFor();
  await shoot(page, "manual/step-import");
  await page.close();
}

/**
 * Needs two programs: `partner` starts empty, and `app`, with its shops, becomes the host.
 */
async function collaboration() {
  const partner = await startApp();
  await partner.request("first-run:complete-onboarding", {});
  const page = await openPage(partner, { hash: "#/settings", size: WINDOW });
  await page.getByText("多人协作").click();
  // Typed for the picture and never submitted. The real connection below uses what `serve`
  // returns.
  await page.getByLabel("主机地址").fill("http://192.168.1.10:5231");
  await shoot(page, "manual/step-collab");
  await page.close();

  await partner.request("remote:connect", await serve(app));
  const connected = await openPage(partner, { size: WINDOW });
  await enterGroup(connected, "山野印花社");
  await shoot(connected, "landing/feature-collab");
}

function enterGroup(page: Page, shop = "萌趣生活馆") {
  return press(page, "归档图库", shop, "T恤", "夏季新品");
}

/**
 * Each name is looked up when its turn comes, and `click` waits for the button, so a name may
 * appear only through the click before it. A name also matches as part of a longer one, and the
 * first match in the page wins.
 */
async function press(page: Page, ...names: string[]) {
  for (const name of names) await page.getByRole("button", { name }).first().click();
}

/** The landing page is dark and the manual light, and so are their pictures. */
async function shoot(page: Page, name: string) {
  // Set before the waiting below, so that the page has time to repaint in the new colours.
  await page.emulateMedia({ colorScheme: name.startsWith("landing/") ? "dark" : "light" });
  // Takes the pointer off the button that was clicked last, which would otherwise be pictured in
  // its hover state.
  await page.mouse.move(0, 0);
  // Playwright sends the function's source to the page and repeats it until it returns true, so
  // `isSettled` can't use anything else from this module.
  await page.waitForFunction(isSettled);
  await nextFrames(page);
  const screenshot = await page.screenshot({ animations: "disabled" });
  const file = join(PICTURES, `${name}.jpg`);
  // JPEG usually halves the resolution of colour, which blurs coloured text and thin edges.
  // `4:4:4` keeps it whole.
  await sharp(screenshot).jpeg({ quality: 80, mozjpeg: true, chromaSubsampling: "4:4:4" }).toFile(file);
  console.log(file);
}

/** Runs in the page: the pictures in view have arrived, and the toasts have gone. */
function isSettled(): boolean {
  const isBusy = /加载中|任务运行中/.test(document.body.textContent);
  const hasToast = document.querySelector("[aria-label=关闭提示]") !== null;
  // Pictures below the window are left out, since waiting for ones that load only when scrolled to
  // would never end.
  const inView = [...document.images].filter((image) => image.getBoundingClientRect().top < innerHeight);
  return !isBusy && !hasToast && inView.every((image) => image.complete);
}
