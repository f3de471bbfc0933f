/*
 * Drives the settings pages in a browser and checks the outcome both on the screen and through the
 * app's own requests. Every test starts an app, gives it a library and then opens the page, so
 * that a hash can link to ids that already exist. A count or a read of a field does not wait for
 * its expected value, so the tests first wait for a text that shows the step is over, or poll.
 * Model downloads and cloud services are pointed at this machine.
 */
import { startApp } from "@kit/app";
import { filesContaining } from "@kit/files-containing";
import { startHttpServer } from "@kit/http-server";
import { startHost } from "@kit/lan";
import { layoutFaults } from "@kit/layout";
import { makeLibrary } from "@kit/library";
import { byteVocabulary } from "@kit/models";
import { imageTower, textTower } from "@kit/onnx";
import { openPage } from "@kit/page";
import { upscaler, whiteRemover } from "@kit/tool-models";
import type { Page } from "playwright-core";
import { expect, it } from "vitest";

/**
 * Filled in far enough for the page to show 「密钥未经验证」, while the loopback address keeps a call to
 * it on this machine.
 */
const DEAD_SERVICE = { apiKey: "id", apiSecret: "key", apiEndpoint: "http://127.0.0.1:9/", modelName: "" };

/**
 * Without exact, Playwright takes any name that contains the text, so 保存 would also find 保存密钥 or
 * 保存设置, and a click on two matches fails.
 */
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

/**
 * Goes to a view as a user does, through the navigation, so drafts have to survive the change of
 * view. Without sub, the category opens on whatever part it shows by itself.
 */
async function openView(page: Page, category: string, sub?: string): Promise<void> {
  await page
    .getByRole("navigation", { name: "设置" })
    .getByRole("button", { name: category, exact: true })
    .click();
  if (sub) await page.getByRole("radio", { name: sub }).click();
}

it("opens the tree at a linked group, keeps it after a refused deletion, and adds a prompt", async () => {
  const app = await startApp();
  const { shops } = await makeLibrary(app, { storeCodes: ["A", "B"], images: 1 });
  // The link names only the group, and the page has to find the store and category above it. Store
  // B is used because A holds the image.
  const { groupId } = shops[1]!.target;
  const page = await openPage(app, { hash: `#/settings?edit=group&groupId=${groupId}` });
  const tree = page.getByRole("list", { name: "图库结构" });
  await page.getByRole("heading", { name: "分组详情" }).waitFor();
  const before = await tree.innerText();
  // Each row reads name, code, number of images. Only B is unfolded, down to the linked group, and
  // the line breaks of innerText are folded into single spaces first.
  expect(before.replace(/\s+/g, " ")).toBe("店铺 A A 1 店铺 B B 0 T恤 T 0 小狗 DOG 0");

  // The count of Tabs starts from this field. Another focusable control on the way to the delete
  // button would send Enter to the wrong one.
  await page.getByLabel("搜索店铺").focus();
  // Past the first store's chevron, name and "new category" to its delete button.
  for (const key of ["Tab", "Tab", "Tab", "Tab", "Enter"]) await page.keyboard.press(key);
  await page.getByRole("dialog").getByRole("button", { name: "删除" }).click();
  // The refusal has to be on screen before the tree is compared, or the comparison could run ahead
  // of the answer and prove nothing.
  await page.getByRole("alert").getByText("店铺下仍有 1 张图片").waitFor();
  expect(await tree.innerText()).toBe(before);

  // The spaces around the title are cut off when it is stored, while the line break inside the
  // content stays.
  await page.getByLabel("提示词标题").fill(" 复古风 ");
  await page.getByLabel("提示词内容").fill("vintage\nsunset");
  await button(page, "添加提示词").click();
  await page.getByRole("article", { name: "复古风" }).waitFor();
  // For an array, toMatchObject also compares the length, so this means exactly one prompt.
  expect(await app.request("entity-prompts:list", { entityType: "group", entityId: groupId })).toMatchObject([
    { title: "复古风", content: "vintage\nsunset" },
  ]);
});

it("shows a linked group's row among many, and draws only those in view", async () => {
  const app = await startApp();
  const { target } = (await makeLibrary(app)).shops[0];
  for (let number = 100; number < 200; number++)
    await app.request("groups:create", { ...target, name: `分组${number}` });
  // The groups are created one after another. If their ids run on from the library's group without
  // a gap, groupId + 1 is 分组100 and groupId + 90 is 分组189, far down the tree.
  const page = await openPage(app, { hash: `#/settings?edit=group&groupId=${target.groupId + 90}` });
  const tree = page.getByRole("list", { name: "图库结构" });

  await tree.locator("[aria-current]").waitFor();
  const row = (await tree.locator("[aria-current]").boundingBox())!;
  // A row can be in the document and still lie outside the visible part, so its lower edge must be
  // above the button under the tree.
  expect(row.y + row.height).toBeLessThan((await button(page, "＋ 新建店铺").boundingBox())!.y);
  // The tree has at least 103 rows: a store, a category, the library's group and the hundred new
  // ones.
  expect(await tree.getByRole("listitem").count()).toBeLessThan(60);

  await page.getByLabel("搜索店铺").fill("分组10");
  // The search matches 分组100 to 分组109, which makes ten rows, and their store and category stay
  // visible above them: 10 + 2 = 12.
  await expect.poll(() => tree.getByRole("listitem").count()).toBe(12);
});

it("counts a typed prompt as unsaved, keeps it while another node is shown, and stores it with the panel", async () => {
  const app = await startApp();
  const { groupId } = (await makeLibrary(app)).shops[0].target;
  const page = await openPage(app, { hash: `#/settings?edit=group&groupId=${groupId}` });
  const unsaved = page.getByText("有未保存的修改");

  await page.getByLabel("提示词内容").fill("vintage");
  await unsaved.waitFor();
  // The panel's own button also stores the typed prompt, and without a title it must refuse and
  // not report success.
  await button(page, "保存").click();
  await page.getByText("提示词未保存：请输入标题").waitFor();
  expect(await page.getByText("已保存").count()).toBe(0);

  await page.getByTitle("店铺 A（A）").click();
  // The draft belongs to the group, so the store's panel starts with an empty field.
  expect(await page.getByLabel("提示词内容").inputValue()).toBe("");
  // Back at the group only the title is typed. The content stored below can therefore only come
  // from the kept draft.
  await page.getByTitle("小狗").click();
  await page.getByLabel("提示词标题").fill("复古风");
  await button(page, "保存").press("Enter");
  await page.getByText("已保存").waitFor();

  expect(await unsaved.count()).toBe(0);
  expect(await app.request("entity-prompts:list", { entityType: "group", entityId: groupId })).toMatchObject([
    { title: "复古风", content: "vintage" },
  ]);
});

it("keeps an unsaved name and size while another node is shown, and calls no emptied size saved", async () => {
  const app = await startApp();
  const { storeId, categoryId } = (await makeLibrary(app)).shops[0].target;
  // A size must be stored beforehand, so that emptying the fields means removing one and not
  // merely leaving it out.
  await app.request("categories:update", { id: categoryId, width: 500, height: 500 });
  const page = await openPage(app, {
    hash: `#/settings?edit=category&storeId=${storeId}&categoryId=${categoryId}`,
  });

  await page.getByLabel("品类名称").fill("卫衣");
  for (const side of ["宽度", "高度"]) await page.getByLabel(side).fill("");
  await button(page, "保存").click();
  await page.getByRole("alert").getByText("不能清空").waitFor();

  for (const side of ["宽度", "高度"]) await page.getByLabel(side).fill("640");
  await page.getByTitle("店铺 A（A）").click();
  // The tree still lists the category under its old name, because the refused save stored nothing.
  await page.getByTitle("T恤（T）").click();
  await page.getByText("有未保存的修改").waitFor();
  await button(page, "保存").press("Enter");

  // The name was typed before the refused save and the size after it, so one successful save has
  // to carry both. Polling covers the time the request takes.
  await expect
    .poll(() => app.request("categories:list", { storeId }))
    .toMatchObject([{ name: "卫衣", width: 640, height: 640 }]);
});

it("gives nothing that was typed for a deleted store to a new one", async () => {
  const app = await startApp();
  await makeLibrary(app);
  const { id } = await app.request("stores:create", { name: "旧店" });
  const page = await openPage(app, { hash: `#/settings?edit=store&storeId=${id}` });
  await page.getByLabel("店铺名称").fill("没保存的名字");
  await page.getByLabel("提示词内容").fill("vintage");
  // The store was created without a code, so its title is matched by its beginning alone.
  await page.getByTitle(/^旧店/).hover();
  // Store A has a delete button of the same name. The store created later stands below it, hence
  // the last one.
  await page.getByRole("list", { name: "图库结构" }).getByRole("button", { name: "删除店铺" }).last().click();
  await page.getByRole("dialog").getByRole("button", { name: "删除" }).click();
  await page.getByText("已删除「旧店」").waitFor();

  // As the gallery and the import create one, past the tree.
  await app.request("stores:create", { name: "新店" });
  // Leaving the view and coming back lets the tree show a store that was created without its
  // knowledge. Should that store be given the id of the deleted one, drafts remembered by id would
  // turn up in it.
  await openView(page, "外观");
  await openView(page, "图库", "图库结构");
  await page.getByTitle(/^新店/).click();

  // Once the name field shows the new store, the panel has changed over, and the prompt field can
  // be read without waiting.
  await expect.poll(() => page.getByLabel("店铺名称").inputValue()).toBe("新店");
  expect(await page.getByLabel("提示词内容").inputValue()).toBe("");
});

it("edits a prompt, and deletes only one for a double click", async () => {
  const app = await startApp();
  const { groupId } = (await makeLibrary(app)).shops[0].target;
  const owner = { entityType: "group", entityId: groupId } as const;
  for (const title of ["复古", "简约"])
    await app.request("entity-prompts:create", { ...owner, title, content: "old" });
  const page = await openPage(app, { hash: `#/settings?edit=group&groupId=${groupId}` });
  const [first, second] = [
    page.getByRole("article", { name: "复古" }),
    page.getByRole("article", { name: "简约" }),
  ];

  await first.getByRole("button", { name: "删除" }).click();
  await first.waitFor({ state: "detached" });
  // The pointer has not moved since the first click, and the second prompt may have slid under it.
  // This is the latter half of a double click; if it deleted 简约 too, the edit below would find no
  // article.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await second.getByRole("button", { name: "编辑" }).click();
  await second.getByLabel("提示词内容").fill("new");
  await second.getByRole("button", { name: "保存" }).click();

  await expect
    .poll(() => app.request("entity-prompts:list", owner))
    .toMatchObject([{ title: "简约", content: "new" }]);
});

it("creates a category, and stores a size typed as the delivery size as the finished one", async () => {
  const app = await startApp();
  const { storeId } = (await makeLibrary(app)).shops[0].target;
  // Starting on the labels page gives the back button at the end a place to return to.
  const page = await openPage(app, { hash: "#/labels" });
  await button(page, "设置").click();
  await openView(page, "图库");
  await page.getByTitle("店铺 A（A）").hover();
  await button(page, "新建品类").click();
  await page.getByLabel("品类名称").fill("抱枕");
  await button(page, "创建品类").click();

  for (const edge of "上右下左") await page.getByLabel(`${edge}出血`).fill("10");
  // Typed key by key over the selected 10. The stored bleed below is 10 again, so the decimals are
  // not kept, and the point is not dropped to make 1043 either.
  await page.getByLabel("左出血").selectText();
  await page.keyboard.type("10.43");
  await button(page, "保存").click();
  // A bleed without a size is refused, and the four values stay in the form for the next attempt.
  await page.getByRole("alert").getByText("请先填写目标尺寸").waitFor();

  await page.getByRole("radio", { name: "按交付" }).click();
  // The delivery size includes the bleed on both sides: 1520 - 10 - 10 = 1500 and 1020 - 10 - 10 =
  // 1000. Typing digit by digit passes through values such as 1 and 15, smaller than the bleed,
  // which must not disturb the field.
  await page.getByLabel("宽度").pressSequentially("1520");
  await page.getByLabel("高度").pressSequentially("1020");
  await page.getByText("成品 1500×1000").waitFor();
  // Only one half of a ratio is filled in. It does not stop the save, and the field is empty
  // afterwards.
  await page.getByLabel("比例宽").fill("67");
  await button(page, "保存").click();
  await page.getByText("已保存", { exact: true }).waitFor();
  await page.getByText("有未保存的修改").waitFor({ state: "detached" });
  expect(await page.getByLabel("比例宽").inputValue()).toBe("");

  const saved = (await app.request("categories:list", { storeId })).find(({ name }) => name === "抱枕");
  expect(saved).toMatchObject({
    width: 1500,
    height: 1000,
    bleed: { top: 10, right: 10, bottom: 10, left: 10 },
  });
  await button(page, "返回").click();
  await page.getByRole("heading", { name: "标签管理" }).waitFor();
});

it("shows a download also after leaving its tab, and recognises the library with the new model", async () => {
  const app = await startApp();
  await makeLibrary(app, { images: 2 });
  // Holds back every answer of the server until answer() is called, so the download is certain to
  // be still running when its view is left and opened again.
  const { promise: mayAnswer, resolve: answer } = Promise.withResolvers<void>();
  const { origin } = await startHttpServer(async ({ url }) => {
    await mayAnswer;
    if (url.endsWith("vocab.json")) return Response.json(byteVocabulary());
    if (url.endsWith("merges.txt")) return new Response("i n\n".repeat(50_000));
    return new Response(new Uint8Array(url.includes("vision") ? imageTower() : textTower()));
  });
  // Has to come before the download starts, so that the files are fetched from the server above.
  await app.call("mirrorModels", origin);
  const page = await openPage(app, { hash: "#/settings" });
  const tier = page.getByRole("region", { name: "均衡档" });

  await openView(page, "智能功能");
  await tier.getByRole("button", { name: "一键下载所需文件" }).click();
  await openView(page, "外观");
  await openView(page, "智能功能");
  await tier.getByRole("button", { name: "下载中：识别组件…" }).waitFor();
  answer();
  await tier.getByRole("button", { name: "切换到此档位" }).click();
  await button(page, "切换并重新识别全图库").click();

  await page.getByText("本机识别 · 支持「一句话打标」：是").waitFor();
  // Recognition goes on after the click, so the status is polled until both images have been
  // through it.
  await expect
    .poll(async () =>
      (await app.request("images:list", { limit: 9, offset: 0 })).items.map((item) => item.vectorStatus),
    )
    .toEqual(["ok", "ok"]);
});

it("downloads the missing components in turn, and after a failure only the rest", async () => {
  const app = await startApp();
  await makeLibrary(app);
  // One answer per request, in the order of the downloads. The third request gets null and so a
  // 503, and the retry gets the last model. If the retry fetched a finished component again, it
  // would use up that model and the next request would find the list empty, which is a 503 too.
  const answers = [imageTower(), upscaler(), null, whiteRemover()];
  const { origin } = await startHttpServer(() => {
    const model = answers.shift();
    return model ? new Response(new Uint8Array(model)) : new Response("", { status: 503 });
  });
  await app.call("mirrorModels", origin);
  const page = await openPage(app, { hash: "#/settings" });

  await button(page, "一键全部下载").click();
  await page.getByRole("alert").getByText("下载失败：下载服务器返回错误 (HTTP 503)").waitFor();
  await page.getByText("待下载：一键抠图。").waitFor();
  await button(page, "一键全部下载").click();

  await page.getByText("所有功能已就绪").waitFor();
});

it("keeps a typed key through a change of strictness, and stores it nowhere in clear text", async () => {
  const app = await startApp();
  await makeLibrary(app);
  const page = await openPage(app, { hash: "#/settings" });
  const key = page.getByLabel("API Key（服务密钥）");
  await openView(page, "智能功能");
  await page.getByRole("button", { name: "云端运行" }).click();
  await button(page, "保存密钥").click();
  await page.getByText("还没有填写密钥，设置没有保存").waitFor();
  await key.fill("sk-never-in-clear");

  // This choice is stored at once, without the save button, and the settings that come back must
  // not overwrite the key being typed.
  await page.getByRole("button", { name: /^严格/ }).click();
  await page.getByText("已切换为「严格」判定").waitFor();
  // Changing the provider and back, then leaving the view and returning, are two more occasions on
  // which the typed key could get lost.
  await page.getByLabel("云服务商").selectOption("tencent");
  await page.getByLabel("云服务商").selectOption("aliyun");
  await openView(page, "智能功能", "高清放大");
  await openView(page, "智能功能", "图片去重");
  expect([await key.inputValue(), await key.getAttribute("type")]).toEqual(["sk-never-in-clear", "password"]);

  await page.getByText("高级：自定义服务地址").click();
  // Saving starts a new recognition of the library, and this address keeps its calls on the
  // machine.
  await page.getByLabel("Base URL（可选）").fill("http://127.0.0.1:9/embeddings");
  await button(page, "保存密钥").click();
  await button(page, "保存并重新识别全库").click();
  await page.getByText("配置已保存").waitFor();

  // The app hands the key back readable, so only the files on disk can show whether it was stored
  // in clear text. The 0.96 comes from choosing 「严格」.
  expect(await app.request("settings:get")).toMatchObject({
    thresholdHard: 0.96,
    embeddingProvider: "aliyun",
    embeddingCloudConfigs: { aliyun: { apiKey: "sk-never-in-clear" } },
  });
  expect(await page.getByText("有未保存的修改").count()).toBe(0);
  // The files are searched after the stop, so that whatever the app writes while closing is
  // included.
  await app.stop();
  expect(filesContaining(app.userData, "sk-never-in-clear")).toEqual([]);
});

it("calls no untried key usable, and says that the cloud is in use until the choice is stored", async () => {
  const app = await startApp();
  await makeLibrary(app);
  await app.request("settings:set", {
    embeddingProvider: "tencent",
    embeddingCloudConfigs: { tencent: DEAD_SERVICE },
    superresProvider: "custom-http",
    superresCloudConfigs: { "custom-http": DEAD_SERVICE },
  });
  const page = await openPage(app, { hash: "#/settings" });
  const stillInUse = page.getByText("目前仍在使用云端服务");
  // Two configured services give three such marks on the overview, so the count follows the
  // features and not the services.
  await expect.poll(() => page.getByText("云端 · 密钥未经验证").count()).toBe(3);
  expect(await page.getByText("启用「一句话打标」").count()).toBe(0);

  for (const sub of ["图片去重", "高清放大"]) {
    await openView(page, "智能功能", sub);
    await page.getByRole("region", { name: "当前状态" }).getByText("未经验证").waitFor();
    expect(await stillInUse.count()).toBe(0);
    // Choosing 本机 only changes the form. The cloud stays in use until the choice is stored, and
    // the notice has to say so.
    await page.getByRole("button", { name: "本机运行" }).click();
    await stillInUse.waitFor();
  }
  // The loop ended on 高清放大, so this stores the choice made there.
  await button(page, "保存设置").click();
  await stillInUse.waitFor({ state: "detached" });
});

it("connects to a host, lacks no folder or recognition there, and returns to the own library", async () => {
  // The different store codes tell the two libraries apart: H belongs to the host and P to this
  // app.
  const [{ address }, app] = await Promise.all([startHost({ storeCodes: ["H"] }), startApp()]);
  await makeLibrary(app, { storeCodes: ["P"] });
  const page = await openPage(app, { hash: "#/settings" });
  await openView(page, "多人协作");
  // Spaces around the address and a slash at its end have to be accepted, and the address has to
  // outlast the visit to another view before the token is typed.
  await page.getByLabel("主机地址").fill(` ${address.baseUrl}/ `);
  await openView(page, "图库");
  await openView(page, "多人协作");
  await page.getByLabel("连接令牌").fill(address.token);
  await button(page, "连接").click();
  await button(page, "确认连接").click();
  await page.getByText("已连接主机，请先断开连接再恢复本机备份").waitFor();

  await openView(page, "图库");
  // While connected, the library view offers its location only, and the radio for 图库结构 is gone.
  expect(await page.getByRole("radio").allTextContents()).toEqual(["图库位置"]);
  await openView(page, "状态总览");
  await page.getByText("在主机「Gravomi」上").waitFor();
  expect(await page.getByText("由主机完成").count()).toBe(2);
  await page.getByText("2 个功能还没准备好").waitFor();

  await button(page, "查看连接").click();
  await button(page, "断开连接").click();
  await page.getByRole("dialog").getByRole("button", { name: "断开连接" }).click();
  // The app's own store is back on the screen, so disconnecting has not cost it its library.
  await page.getByText("店铺 P").waitFor();
});

it("fits every view into the smallest window", async () => {
  const app = await startApp();
  await makeLibrary(app);
  const page = await openPage(app, { hash: "#/settings", size: { width: 1024, height: 640 } });
  const subPages = ["图片去重", "高清放大", "一键抠图", "印花点选分割", "侵权自检"];
  const views = [
    ["状态总览"],
    ["图库", "图库位置"],
    ["图库", "图库结构"],
    ["多人协作"],
    ["外观"],
    ["帮助与关于"],
  ];

  // Six views and five sub-pages make eleven rounds. An entry without a second part leaves sub
  // undefined, and openView then presses no radio.
  for (const [category, sub] of [...views, ...subPages.map((sub) => ["智能功能", sub])]) {
    await openView(page, category!, sub);
    await page.getByRole("heading", { level: 1 }).waitFor();
    // The second argument names the view in a failure message, since all the rounds share this
    // line.
    expect(await layoutFaults(page), sub ?? category).toEqual([]);
  }
});
