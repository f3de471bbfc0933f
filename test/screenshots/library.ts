/*
 * Sets up the program as a seller would have it, and draws the image files that go into it.
 * Designs become SVG, then pixels, then files in a named folder, which is imported into a shop
 * through the program's own channels. Labels, product data and reuse refer to image ids, so they
 * come after the import. The other scenes use the same drawing functions for folders that aren't
 * imported here.
 */
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import { startApp, type TestApp } from "@kit/app";
import { importFolder, type Shop } from "@kit/library";
import { installTinyModel } from "@kit/models";
import { tempDir } from "@kit/temp";
import { installToolModels } from "@kit/tool-models";
import sharp from "sharp";
import { type Design, PATTERNS, SHIRT_PRINTS } from "./designs";

/**
 * Both the default size of a drawn file and the size that `makeShop` gives its category, so the
 * prints fit the category they are imported into.
 */
const PRINT_EDGE_PX = 2000;

/** Two shops of one seller. The second has patterns of its own, and reuses the best prints of the first. */
export async function startSellersApp(): Promise<TestApp> {
  const userData = tempDir();
  await Promise.all([installTinyModel(userData), installToolModels(userData)]);
  const app = await startApp({ userData });
  await app.request("settings:set", { libraryRoot: await makeFolder("印花图库") });
  // The stand-in for the recognition model sees only colours, and would take different designs for alike.
  await app.request("settings:set", { thresholdHard: 0.995, thresholdGray: 0.99 });
  await app.request("first-run:complete-onboarding", {});

  const shirts = await makeShop(app, "萌趣生活馆", "A");
  const secondShop = await makeShop(app, "山野印花社", "B");
  await importFolder(app, await drawFolder("夏季新品", SHIRT_PRINTS), shirts);
  await importFolder(app, await drawFolder("满印图案", PATTERNS), secondShop);

  // The ids exist only after the import. The limit must stay above the number of shirt prints, 18
  // here, as this one page is all that `idsOf` searches.
  const { items } = await app.request("images:list", { ...shirts.target, limit: 100, offset: 0 });
  const idsOf = (...names: (keyof typeof SHIRT_PRINTS)[]) =>
    items.filter((item) => names.some((name) => item.originalFilename === `${name}.png`)).map(({ id }) => id);
  const labelled = {
    动物: idsOf("柴犬", "黑猫", "熊猫", "狐狸", "鲸鱼", "蝴蝶"),
    出单: idsOf("柴犬", "复古日落", "雏菊"),
  };
  for (const [name, ids] of Object.entries(labelled)) {
    const { id } = await app.request("labels:create", { name });
    await app.request("labels:set-images", { ids, labelIds: [id] });
  }
  const meta = { productId: "SKU-20318", title: "Good Boy 柴犬短袖", elementDesc: "柴犬头像，英文标语" };
  await app.request("images:update-meta", { ids: idsOf("柴犬"), ...meta });
  // From here on these three images have a place in both shops. The gallery scene waits for the
  // text that counts two places for the shiba.
  await app.request("placements:reuse", { imageIds: labelled.出单, ...secondShop.target });
  return app;
}

async function makeShop(app: TestApp, name: string, code: string): Promise<Shop> {
  const store = await app.request("stores:create", { name, code });
  const storeId = store.id;
  const size = { width: PRINT_EDGE_PX, height: PRINT_EDGE_PX };
  const category = await app.request("categories:create", { storeId, name: "T恤", code: "T", ...size });
  const categoryId = category.id;
  const group = await app.request("groups:create", { storeId, categoryId, name: "夏季新品", code: "SUM" });
  return { store, category, group, target: { storeId, categoryId, groupId: group.id } };
}

/** New designs, three of which were collected more than once. */
export async function drawFolderWithRepeats(): Promise<string> {
  const { 柴犬, 复古日落, 雏菊 } = SHIRT_PRINTS;
  // Thirteen files in the end: six patterns, three prints, a second file of the daisies at the
  // same size, and the three smaller versions below under other names or formats.
  const folder = await drawFolder("本周新图", { ...PATTERNS, 柴犬, 复古日落, 雏菊, "雏菊 (1)": 雏菊 });
  await draw(柴犬, 1200).toFile(join(folder, "柴犬-小图.png"));
  await draw(柴犬, 800).toFile(join(folder, "shiba_final.jpg"));
  await draw(复古日落, 1000).toFile(join(folder, "sunset_0412.jpg"));
  return folder;
}

export async function drawFolder(name: string, designs: Record<string, Design>): Promise<string> {
  const folder = await makeFolder(name);
  for (const [title, design] of Object.entries(designs))
    await draw(design).toFile(join(folder, `${title}.png`));
  return folder;
}

/**
 * Nothing is rendered until the caller's `toFile`, whose extension decides between PNG and JPEG.
 * The view box stays at 400 units, so 2000 pixels mean 5 per unit and 800 mean 2.
 */
function draw({ background, parts }: Design, edgePx = PRINT_EDGE_PX) {
  const sheet = `xmlns="http://www.w3.org/2000/svg" viewBox="0 0 400 400" width="${edgePx}" height="${edgePx}"`;
  return sharp(Buffer.from(`<svg ${sheet}>${parts.join("")}</svg>`)).flatten({ background });
}

/** The window shows a folder's name, so a temporary one will not do. */
async function makeFolder(name: string): Promise<string> {
  const folder = join(tempDir(), name);
  await mkdir(folder);
  return folder;
}
