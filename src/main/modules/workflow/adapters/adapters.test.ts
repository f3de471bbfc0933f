import { copyFileSync, readFileSync, rmSync, statSync, truncateSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { openTestDb, rowsOf, useLibraryRoot } from "@kit/db";
import { startHttpServer } from "@kit/http-server";
import { makeImage, makeImages, makeInkDesign, makePrint, noisePicture, pixelAt } from "@kit/images";
import { loggedMessages } from "@kit/log";
import { useTinyModel } from "@kit/models";
import { ADVERTISING } from "@kit/moderation-cloud";
import { useRemoteLibrary } from "@kit/remote";
import { addViolation, importPackage, useModerationCloud, useRiskLibrary } from "@kit/risk";
import { makeRiskPackage } from "@kit/risk-package";
import { request } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { useToolModel } from "@kit/tool-models";
import { listFiles, systemError } from "@kit/tree";
import { node, outline, workflows } from "@kit/workflow";
import { dedupeService, submitDedupeTask } from "@main/modules/dedupe";
import { connectionState, type RemoteConnection } from "@main/services/connection-state";
import { hashService } from "@main/services/hash";
import { removeBgService } from "@main/services/removebg";
import { settingsService } from "@main/services/settings";
import { superResService } from "@main/services/superres";
import { taskManager } from "@main/services/task";
import { MAX_IMAGE_SIZE_BYTES } from "@shared/constants";
import type { WorkflowNodeDef, WorkflowRun } from "@shared/types";
import sharp from "sharp";
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { registerWorkflowIpc } from "../ipc";

/**
 * "run" comes back once the run has ended or waits for a decision. "start" gives only the run's
 * id, for a test that has to act while a node is still working.
 */
const { start, settled, run, decide, retry } = workflows(request);
const SQUARE = { customTarget: { width: 40, height: 40 } };
let source: string;

beforeEach(() => {
  openTestDb();
  registerWorkflowIpc();
  source = tempDir();
});

it("cuts out, upscales and compresses with the defaults of nodes that have no configuration", async () => {
  await useToolModel(removeBgService);
  await useToolModel(superResService);
  await makePrint(join(source, "印花.png"), { width: 64, height: 64 });

  const { runDir } = await run(source, [node("removebg"), node("superres"), node("compress")]);

  // The names add up along the chain: the first node appends "_cutout", the second "_x2", and
  // compressing keeps the name. The folder's number is the node's place in the chain.
  const result = join(runDir, "03-compress", "印花_cutout_x2.png");
  expect(await sharp(result).metadata()).toMatchObject({ format: "png", width: 128 });
  // The fourth channel is alpha. Zero in the corner shows that the cut-out ground is still
  // transparent after upscaling and compressing.
  expect((await pixelAt(result, 2, 2))[3]).toBe(0);
});

it.each([
  node("dedupe"),
  node("infringement"),
  node("convert", SQUARE),
  node("removebg"),
  node("import", { storeId: 1, categoryId: 1, groupId: 1 }),
])("names every image that the $moduleId node leaves behind", async (step) => {
  useLibraryRoot();
  openTestDb({ groups: [{ id: 1 }] });
  await useTinyModel();
  await useToolModel(removeBgService);
  useRiskLibrary();
  // Gives the infringement node something to compare with, since it blocks the run when nothing
  // was checked. The violation lies outside the source folder and has another seed, so it is no
  // input and "好.png" does not match it.
  await addViolation(await makeImage(join(tempDir(), "侵权.png"), { seed: 2 }));
  await makeImage(join(source, "好.png"));
  writeFileSync(join(source, "坏.png"), "no picture");
  writeFileSync(join(source, "说明.txt"), "no image, and nobody misses it");
  // More than a scan usually names. The image tools read files of any size, which takes a while.
  const huge = Array.from({ length: step.moduleId === "removebg" ? 1 : 60 }, (_, index) => `大${index}.png`);
  for (const name of huge) {
    writeFileSync(join(source, name), "");
    // Lengthens the empty file to one byte over the limit, so no content of that size has to be
    // made up.
    truncateSync(join(source, name), MAX_IMAGE_SIZE_BYTES + 1);
  }

  const started = await run(source, [step]);
  // The dedupe node hands back a resultId after its check and so stops for a decision, while
  // convert and import go straight through.
  const { status, nodeStates } = started.status === "waiting" ? await decide(started, step.id) : started;

  expect(status).toBe("done");
  // That makes 61 names, or 2 for removebg. The text file must not be among them, because it was
  // never an image to begin with.
  expect(nodeStates[0]?.leftBehind?.map(({ file }) => file).sort()).toEqual([...huge, "坏.png"].sort());
});

describe("the convert node", () => {
  it("crops the middle of the upright picture, keeps namesakes apart and goes on after a damaged file", async () => {
    await makePrint(
      join(source, "a.png"),
      { width: 80, height: 20 },
      { left: 28, top: 0, width: 24, height: 20 },
    );
    // Made in a folder of its own, as the run would otherwise take this intermediate picture for a
    // third input.
    const lying = await makePrint(
      join(tempDir(), "lying.png"),
      { width: 60, height: 60 },
      { left: 0, top: 0, width: 30, height: 60 },
    );
    // Stored as 120x60 with the print at x 30 to 60. Orientation 6 turns it upright to 60x120,
    // with the print at y 30 to 60.
    await sharp(lying)
      .extend({ left: 30, right: 30 })
      .withMetadata({ orientation: 6 })
      .toFile(join(source, "a.jpg"));
    writeFileSync(join(source, "坏.png"), "no picture");

    // The custom size wins before any lookup, so it does no harm that shop 9 has no size
    // configured.
    const done = await run(source, [node("convert", { ...SQUARE, storeId: 9, categoryId: 9 })]);

    // White is high in red as well, so only the distance between red and green tells the print
    // from its ground.
    const isRed = async (name: string, left: number, top: number) => {
      const [red = 0, green = 0] = await pixelAt(join(outputOf(done), name), left, top);
      return red - green > 100;
    };
    // Both inputs have the stem "a" and become PNGs, so the second one to claim the name gets
    // "_2". "a.jpg" comes first and turns into "a.png".
    expect(listFiles(outputOf(done))).toEqual(["a.png", "a_2.png"]);
    // From "a.jpg": 60x120 shrinks to 40x80 and the crop starts at y 20, so the print fills rows 0
    // to 20. A crop that ignored the orientation would have it in columns 0 to 20, and both
    // answers would be swapped.
    expect([await isRed("a.png", 36, 4), await isRed("a.png", 4, 36)]).toEqual([true, false]);
    // From the 80x20 picture: doubled to 160x40 and cropped from x 60, it shows columns 30 to 50
    // of the source. The print covers 28 to 52, so both edges are red, which neither squeezing nor
    // a crop from the left would give.
    expect([await isRed("a_2.png", 0, 20), await isRed("a_2.png", 39, 20)]).toEqual([true, true]);
    expect(loggedMessages("WARN")).toEqual([expect.stringContaining("[workflow:convert] 导出失败 坏.png")]);
  });

  it("writes a JPEG on white at the category's size, also when it upscales", async () => {
    openTestDb({ store_category_sizes: [{ store_id: 1, category_id: 1, width: 30, height: 20 }] });
    await useToolModel(superResService);
    await makeInkDesign(join(source, "墨.png"));
    const superRes = { scale: 2, mode: "upscale" };
    // The first image has index 0 but becomes "001", so {n} counts from one and is padded to three
    // digits.
    const config = { storeId: 1, categoryId: 1, format: "jpg", filenameTemplate: "{name}_{n}", superRes };

    const result = sharp(join(outputOf(await run(source, [node("convert", config)])), "墨_001.jpg"));

    // The scale of 2 does not show in the pixels: the category's size holds for the finished file.
    expect(await result.metadata()).toMatchObject({ format: "jpeg", width: 30, height: 20 });
    // JPEG has no alpha, and sharp lays transparent parts on black unless it is told otherwise. A
    // maximum of 255 needs a light ground.
    expect((await result.stats()).channels[0]?.max).toBe(255);
  });

  it("compresses a PNG as a PNG", async () => {
    await noisePicture(200, 200).toFile(join(source, "a.png"));
    // The target equals the source size, so cropping saves nothing. Noise hardly shrinks without
    // loss, and 200x200 pixels in three channels are 120,000 bytes, so the limit has to be met by
    // the compression.
    const config = { customTarget: { width: 200, height: 200 }, compress: { thresholdBytes: 60_000 } };

    const result = join(outputOf(await run(source, [node("convert", config)])), "a.png");

    expect((await sharp(result).metadata()).format).toBe("png");
    expect(statSync(result).size).toBeLessThanOrEqual(60_000);
  });

  it("waits for no cloud once its run is cancelled", async () => {
    // The handler's promise never settles, so the conversion could only end through the
    // cancellation.
    const { origin, requests } = await startHttpServer(() => new Promise(() => {}));
    const endpoint = { apiKey: "key", apiSecret: "", apiEndpoint: origin, modelName: "" };
    settingsService.update({
      superresProvider: "custom-http",
      superresCloudConfigs: { "custom-http": endpoint },
    });
    await superResService.reload();
    await makeImages(source, 1);
    const superRes = { scale: 2, mode: "upscale" };
    const runId = await start(source, [node("convert", { ...SQUARE, superRes })]);
    // Cancelling before the request is out would stop the node ahead of the image, and the wait
    // for the cloud would go untested.
    await expect.poll(() => requests.length).toBe(1);

    await request("workflow:run-cancel", { runId });

    await expect.poll(async () => outline(await settled(runId))).toBe("cancelled: failed");
  });

  // The first case fails before any image is opened. The other two get past the choice of the size
  // and fail image by image, on a width of 0 and on an upscaler that is not set up, until 2 of 2
  // have failed.
  it.each([
    [{ storeId: 1, categoryId: 1 }, "目标店铺×品类尚未配置尺寸"],
    [{ customTarget: { width: 0, height: 40 } }, "全部 2 张导出失败"],
    [{ ...SQUARE, superRes: { scale: 2, mode: "upscale" } }, "全部 2 张导出失败"],
  ])("fails with %o", async (config, error) => {
    openTestDb({ groups: [{ id: 1 }] });
    await makeImages(source, 2);
    expect(await run(source, [node("convert", config)])).toMatchObject({ status: "failed", error });
  });
});

describe("the import node", () => {
  const target = { storeId: 1, categoryId: 1, groupId: 1 };
  const archived = () => rowsOf(openTestDb(), "images").length;
  // Runs after the outer hook and opens the database again, now with the group that the target
  // names.
  beforeEach(() => {
    useLibraryRoot();
    openTestDb({ groups: [{ id: 1 }] });
  });

  it("fails when it is cancelled half-way, and a retry archives the rest", async () => {
    await makeImages(source, 3);
    // Cancels at the first progress report after a row was written, so exactly one of three images
    // is in and two are left.
    const stop = taskManager.on(
      "task:progress",
      ({ taskId }) => archived() > 0 && taskManager.cancel(taskId),
    );
    const failed = await run(source, [node("import", target)]);
    expect([failed.error, archived()]).toEqual(["已取消：入库 1 张，其余 2 张没有入库", 1]);

    // The retry starts with one archived row, so a listener still in place would cancel it as
    // well.
    stop();
    const done = await retry(failed.id, "import");
    // The retry reads the whole folder again: it skips the archived image as a duplicate and adds
    // the other two, which makes 3 rows and not 4.
    expect([done.status, done.nodeStates[0]?.stats, archived()]).toEqual([
      "done",
      "入库 2 张，1 张已在图库中",
      3,
    ]);
  });

  // The cases build on each other in one folder: first no target, then images only in a subfolder,
  // then a single damaged file, and last a good image with the library on another machine.
  it("is never done when nothing could be archived", async () => {
    const errorWith = async (config: object) => (await run(source, [node("import", { ...config })])).error;
    expect(await errorWith({ ...target, groupId: 0 })).toBe(
      "入库节点需要配置 storeId / categoryId / groupId",
    );
    await makeImages(join(source, "下一层"), 1);
    expect(await errorWith(target)).toContain("图片在下一层的「下一层」里");
    writeFileSync(join(source, "坏.png"), "no picture");
    expect(await errorWith(target)).toMatch(/^全部 1 张入库失败：./);
    // With a good image in the folder, only the remote library can still be what stops the import.
    await makeImages(source, 1);
    useRemoteLibrary();
    expect(await errorWith(target)).toBe("协作模式下不能执行该操作，请在主机上操作");
    expect(archived()).toBe(0);
  });
});

describe("a chain that names a shop", () => {
  const import1 = node("import", { storeId: 1, categoryId: 1, groupId: 1 });
  beforeEach(() => {
    useLibraryRoot();
    openTestDb({ groups: [{ id: 1 }], store_category_sizes: [{ store_id: 1, category_id: 1 }] });
  });

  it("does not begin once the shop is gone, and no new shop takes its place", async () => {
    const { id: workflowId } = await request("workflow:save", { name: "入库", nodes: [import1] });
    const { connection } = openTestDb();
    connection.exec("DELETE FROM stores");
    const { lastInsertRowid } = connection
      .prepare("INSERT INTO stores (name, code) VALUES ('新店', 'N')")
      .run();

    const starting = request("workflow:run-start", { workflowId, sourceDir: source });

    await expect(starting).rejects.toThrow("「入库」的目标已被删除");
    // SQLite gives a plain rowid of an emptied table out again, starting from 1. The saved nodes
    // hold only the shop's id, so a reused 1 would send their images to the new shop.
    expect(lastInsertRowid).toBeGreaterThan(1);
  });

  it("runs in the library that it was made for, and begins nothing that a partner can't end", async () => {
    const start = (nodes: WorkflowNodeDef[]) => run(source, nodes);
    const crop = node("convert", { storeId: 1, categoryId: 1 });
    const { workflowId } = await start([crop]);

    const hostUrl = "http://host:5231";
    connectionState.current = { baseUrl: hostUrl } as RemoteConnection;
    // The connection is shared module state, so it has to be reset even when an expectation fails
    // half-way.
    onTestFinished(() => void Object.assign(connectionState, { current: null }));
    const again = () => request("workflow:run-start", { workflowId, sourceDir: source });
    await expect(again()).rejects.toThrow("「裁剪尺寸」的目标店铺属于本机的图库");
    // The import comes second, yet the start itself is refused, so compress does no work for a
    // chain that cannot finish.
    await expect(start([node("compress"), import1])).rejects.toThrow("连接主机期间不能运行「入库」");

    connectionState.current = null;
    // The reverse case: the node carries a host's address, so shop 1 here is the host's shop and
    // not the local one with the same id.
    const nodes = [node("convert", { storeId: 1, categoryId: 1, hostUrl })];
    const { id } = await request("workflow:save", { name: "主机的", nodes });
    const elsewhere = request("workflow:run-start", { workflowId: id, sourceDir: source });
    await expect(elsewhere).rejects.toThrow(`属于主机 ${hostUrl} 的图库`);
  });
});

describe("the duplicate node", () => {
  let paths: string[];
  beforeEach(async () => {
    await useTinyModel();
    paths = await makeImages(source, 2);
  });

  it("hands on copies of all that was not excluded", async () => {
    // A byte-for-byte twin of the image that is then excluded. It must survive, because the
    // decision goes by file name and not by content.
    copyFileSync(paths[0]!, join(source, "副本.png"));
    const done = await decide(await run(source, [node("dedupe")]), "dedupe", {
      exclude: ["design-0001.png"],
    });

    expect(listFiles(outputOf(done))).toEqual(["design-0002.png", "副本.png"]);
    expect(done.nodeStates[0]?.stats).toBe("保留 2 张");
    // A single link means a real copy, so a later change to the output cannot reach the seller's
    // source file.
    expect(statSync(join(outputOf(done), "副本.png")).nlink).toBe(1);
  });

  it("does not miss a duplicate that the seller has excluded and deleted meanwhile", async () => {
    const waiting = await run(source, [node("dedupe")]);
    rmSync(paths[0]!);

    // The result is the node's own, so excluded names are dropped before their files are looked
    // up. Otherwise the deleted image would be listed as missing.
    const done = await decide(waiting, "dedupe", { exclude: ["design-0001.png"] });

    expect([done.status, listFiles(outputOf(done))]).toEqual(["done", ["design-0002.png"]]);
  });

  it("names a picture that went missing during the review, and keeps the rest", async () => {
    const waiting = await run(source, [node("dedupe")]);
    rmSync(paths[0]!);

    const done = await decide(waiting, "dedupe");

    expect([done.status, listFiles(outputOf(done))]).toEqual(["done", ["design-0002.png"]]);
    expect(done.nodeStates[0]?.leftBehind).toMatchObject([{ file: "design-0001.png" }]);
  });

  // Each case replaces the one result that the service holds. Designs of the same names match in
  // number, 2 of 2, and are told apart by file size. The other two are refused by their count, 1
  // and 0 against 2.
  it.each<[string, (other: string) => unknown]>([
    ["other designs of the same names", (other) => makeImages(other, 2, { seed: 7, width: 200 })],
    ["a part of its images", (other) => makeImages(other, 1)],
    ["an empty folder", () => {}],
  ])("refuses a later check of %s", async (_, fill) => {
    const waiting = await run(source, [node("dedupe")]);
    const folder = tempDir();
    await fill(folder);
    await submitDedupeTask({ folder, mode: "self" }).promise;

    const failed = await decide(waiting, "dedupe");

    // The result is refused before the output folder is opened, so no half-filled folder remains.
    expect([failed.error, listFiles(failed.runDir)]).toEqual(["没有可导出的去重结果，请先运行去重", []]);
  });

  it("lets go of its result when the decision is on a later check of its images", async () => {
    const waiting = await run(source, [node("dedupe")]);
    const folder = tempDir();
    // Names and sizes have to stay the same, as this is how a foreign result is matched to the
    // node's inputs.
    for (const path of paths) copyFileSync(path, join(folder, basename(path)));
    const { scannedAt } = await submitDedupeTask({ folder, mode: "self" }).promise;

    expect((await decide(waiting, "dedupe", { scannedAt })).status).toBe("done");

    const ownId = waiting.nodeStates[0]?.waitHandle?.resultId;
    // The node's own result is dropped, while the later one that the decision named stays
    // available.
    expect([ownId, scannedAt].map((id) => dedupeService.findResult(id) !== null)).toEqual([false, true]);
  });

  it("checks again when it is retried after its result was lost", async () => {
    const waiting = await run(source, [node("dedupe")]);
    // Without the stored result the decision has nothing to export. The retry runs the whole check
    // again and therefore needs a second decision.
    dedupeService.clearResult();
    expect((await decide(waiting, "dedupe")).status).toBe("failed");

    const done = await decide(await retry(waiting.id, "dedupe"), "dedupe");
    expect(readFileSync(join(outputOf(done), "design-0002.png"))).toEqual(readFileSync(paths[1]!));
  });
});

describe("the infringement node", () => {
  beforeEach(async () => {
    useRiskLibrary();
    await makeImage(join(source, "干净.png"));
  });

  it("lets no image pass that was compared with nothing", async () => {
    const { error } = await run(source, [node("infringement")]);
    expect(error).toBe("未检测：风险库为空且未开启云端检测，已阻断工作流");
  });

  it("leaves behind what the cloud was to check and did not", async () => {
    (await useModerationCloud()).failing.add(ADVERTISING);
    // The keyword gives the local check something to work with, so the run is not blocked as
    // unchecked and the cloud's failure shows up on the image itself.
    await importPackage(makeRiskPackage([{ title: "品牌词", keywords: ["Nike"] }]));

    const done = await run(source, [node("infringement", { cloud: true })]);

    expect(listFiles(outputOf(done))).toEqual(["_rejected/未检测/干净.png"]);
    expect(done.nodeStates[0]?.leftBehind).toEqual([
      { file: "干净.png", error: expect.stringContaining("exceed quota") },
    ]);
  });

  it("hands on no design that took the place of a checked one, and names one that has gone", async () => {
    const banned = await makeImage(join(source, "侵权.png"), { seed: 2 });
    await addViolation(banned);
    const waiting = await run(source, [node("infringement")]);
    // The banned design now sits under the name of an image that passed, so copying by name alone
    // would hand it on.
    copyFileSync(banned, join(source, "干净.png"));

    const failed = await decide(waiting, "infringement");
    expect(failed.error).toMatch(/^图片在检测之后已被修改：.*干净\.png$/);

    const waitingAgain = await retry(failed.id, "infringement");
    rmSync(banned);
    const done = await decide(waitingAgain, "infringement");
    // The retry checked both files as they are now, two banned designs. The one deleted since then
    // is named but not counted, which leaves 1 and not 2.
    expect(done.nodeStates[0]).toMatchObject({
      stats: "可上架 0，不建议上架 1",
      leftBehind: [{ file: "侵权.png", error: "文件在审核期间被移走或删除" }],
    });
  });

  // Without settings the node blocks on a high risk. "auto-remove" sorts without asking, and an
  // explicit policy wins over onHighRisk. Only "review-only" also holds back the mere hint.
  it.each([
    [{}, true, "nike风.png"],
    [{ onHighRisk: "auto-remove" }, false, "nike风.png"],
    [{ policy: "review-only", onHighRisk: "auto-remove" }, true, "_rejected/建议抽查/nike风.png"],
  ])("sorts the images under %o", async (config, waits, placeOfHint) => {
    await addViolation(await makeImage(join(source, "侵权.png"), { seed: 2 }));
    await importPackage(makeRiskPackage([{ title: "品牌词", keywords: ["Nike"] }]));
    await makeImage(join(source, "nike风.png"), { seed: 3 });
    // This file cannot be hashed and lands among the failed ones, while "残缺.png" below is hashed
    // but cannot be decoded and counts as unchecked.
    failToRead(await makeImage(join(source, "坏.png"), { seed: 4 }));
    writeFileSync(join(source, "残缺.png"), "no picture");

    const checked = await run(source, [node("infringement", config)]);
    expect(checked.status).toBe(waits ? "waiting" : "done");
    const done = waits ? await decide(checked, "infringement") : checked;

    const rejected = ["不建议上架/侵权.png", "检测失败/坏.png", "未检测/残缺.png"];
    const files = [...rejected.map((file) => `_rejected/${file}`), placeOfHint, "干净.png"];
    expect(listFiles(outputOf(done))).toEqual(files.sort());
    // Five images but a sum of four: the file whose check failed is in leftBehind and in no count.
    expect(done.nodeStates[0]?.stats).toBe("可上架 1，建议抽查 1，不建议上架 1，未检测 1");
  });
});

function failToRead(unreadable: string): void {
  // Bound before the spy is set, as the mock would otherwise call itself for the other paths.
  const sha256 = hashService.sha256.bind(hashService);
  const spy = vi
    .spyOn(hashService, "sha256")
    .mockImplementation((path) => (path === unreadable ? Promise.reject(systemError("EIO")) : sha256(path)));
  onTestFinished(() => spy.mockRestore());
}

/**
 * Looks at the first node only, which suits the runs of a single node that use it.
 */
function outputOf({ nodeStates }: WorkflowRun): string {
  return nodeStates[0]?.outputDir ?? "";
}
