/*
 * Draws four pictures into a staging folder and submits them to the import, under a shop, category
 * and group that are found by name or else created. The order matters: the pictures come first,
 * then the check that the library takes them, and only then the rows of the shop. The caller gets
 * the id of a task, not its outcome.
 */
import { join } from "node:path";
import { drawSvg } from "@main/lib/sharp";
import { galleryRepository as gallery } from "@main/modules/gallery";
import { assertLibraryTakes, submitImportTask } from "@main/modules/import";
import { logInfo } from "@main/services/logger";
import { beginStageSession } from "@main/services/staging";

/**
 * The name is also the key for finding the shop again. After a rename the next call creates
 * another one.
 */
const STORE = { name: "示例店铺（可删除）", remark: "一键示例数据，删除图片后可整店删除" };
const CATEGORY = { name: "示例品类" };
const GROUP = { name: "示例分组", code: "DEMO" };

const SAMPLES = [
  { filename: "示例图案-几何波浪.png", background: "#0ea5e9", foreground: "#e0f2fe" },
  { filename: "示例图案-热带叶子.png", background: "#10b981", foreground: "#d1fae5" },
  { filename: "示例图案-极简圆点.png", background: "#f59e0b", foreground: "#fffbeb" },
  { filename: "示例图案-山茶花纹.png", background: "#7c3aed", foreground: "#ede9fe" },
];

/** Archives four sample pictures through an ordinary import, which skips them when they are there already. */
export async function seedDemoLibrary(): Promise<{ taskId: string }> {
  const folder = await beginStageSession();
  for (const { filename, background, foreground } of SAMPLES) {
    await drawSvg(drawSample(background, foreground)).toFile(join(folder, filename));
  }
  // Otherwise an empty shop would stay, and the button for another try be gone.
  await assertLibraryTakes(folder);

  // The three ids are awaited before the import is submitted, so its target exists by then.
  const { taskId } = await submitImportTask({ folder, ...(await findOrCreateShop()) });
  logInfo("MAIN", `[demo] 示例数据已提交入库：${folder}`);
  return { taskId };
}

/**
 * Goes from the top down, because each level is looked up under the ids of the one above. Only
 * what is missing is created: with the shop and category there but no group, one row is added.
 */
async function findOrCreateShop(): Promise<{ storeId: number; categoryId: number; groupId: number }> {
  const { id: storeId } =
    (await gallery.listStores()).find(({ name }) => name === STORE.name) ?? gallery.createStore(STORE);
  const { id: categoryId } =
    (await gallery.listCategories(storeId)).find(({ name }) => name === CATEGORY.name) ??
    gallery.createCategory({ storeId, ...CATEGORY });
  const { id: groupId } =
    (await gallery.listGroups(storeId, categoryId)).find(({ name }) => name === GROUP.name) ??
    gallery.createGroup({ storeId, categoryId, ...GROUP });
  return { storeId, categoryId, groupId };
}

/** Shapes only: text would depend on the fonts that are installed. */
function drawSample(background: string, foreground: string): string {
  // The colours go into the markup as they are, so they must be valid SVG colours, like the hex
  // values in `SAMPLES`.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="900" height="900">
    <rect width="900" height="900" fill="${background}"/>
    <circle cx="300" cy="320" r="170" fill="${foreground}" opacity="0.9"/>
    <circle cx="600" cy="560" r="220" fill="none" stroke="${foreground}" stroke-width="26" opacity="0.8"/>
    <rect x="180" y="600" width="380" height="120" rx="60" fill="${foreground}" opacity="0.65"/>
    <path d="M120 780 Q450 700 780 780" fill="none" stroke="${foreground}" stroke-width="18"
      stroke-linecap="round" opacity="0.7"/>
  </svg>`;
}
