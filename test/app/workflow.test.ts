import { copyFileSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { startApp, type TestApp } from "@kit/app";
import { faultyDisk } from "@kit/faulty-disk";
import { makeImage, makeImages } from "@kit/images";
import { makeLibrary, type Shop } from "@kit/library";
import { installTinyModel } from "@kit/models";
import { tempDir } from "@kit/temp";
import { listFiles } from "@kit/tree";
import { node, outline, workflows } from "@kit/workflow";
import { expect, it } from "vitest";

it("takes a folder through both reviews and two tools into the archive, across a restart", async () => {
  let { app, shop } = await startShop();
  const source = tempDir();
  const draw = (name: string, seed: number) => makeImage(join(source, name), { seed });
  copyFileSync(await draw("甲.png", 1), join(source, "甲副本.png"));
  await ban(app, await draw("侵权.png", 2));
  await ban(app, await draw("误报.png", 3));
  const crop = node("convert", { customTarget: { width: 60, height: 40 } });
  const nodes = [node("dedupe"), node("infringement"), crop, node("compress"), node("import", shop.target)];

  let run = await workflows(app.request).run(source, nodes);
  run = await workflows(app.request).decide(run, "dedupe", { exclude: ["甲副本.png"] });
  expect(outline(run)).toBe("waiting: done waiting pending pending pending");

  await app.stop();
  app = await startApp({ userData: app.userData });
  const summary = await app.request("infringement:last-summary");
  const falseAlarm = summary!.items.find(({ filename }) => filename === "误报.png")!;
  await app.request("infringement:review", { sha256: falseAlarm.sha256, review: "safe" });
  run = await workflows(app.request).decide(run, "infringement");

  expect(outline(run)).toBe("done: done done done done done");
  expect(run.nodeStates.slice(0, 2)).toMatchObject([
    { stats: "保留 3 张" },
    { stats: "可上架 2，不建议上架 1" },
  ]);
  expect(listFiles(join(run.runDir, "04-compress"))).toEqual(["甲.png", "误报.png"]);
  expect(await archived(app, shop)).toMatchObject(Array(2).fill({ width: 60, height: 40 }));
});

it("never exchanges an image between two runs that wait at once", async () => {
  const { app } = await startShop();
  const { run, decide } = workflows(app.request);
  const runs = [];
  for (const seed of [10, 20]) {
    const source = tempDir();
    const [banned, clean] = await makeImages(source, 2, { seed });
    await ban(app, banned!);
    runs.push({ clean: clean!, waiting: await run(source, [node("infringement"), node("compress")]) });
  }

  for (const { clean, waiting } of runs) {
    const passedOn = join((await decide(waiting, "infringement")).runDir, "02-compress");
    expect(listFiles(passedOn).map((name) => readFileSync(join(passedOn, name)))).toEqual([
      readFileSync(clean),
    ]);
  }
});

it("archives every design once when it is killed in the second of three nodes and retried", async () => {
  let { app, shop } = await startShop();
  const source = tempDir();
  await makeImages(source, 6);
  const crop = node("convert", { customTarget: { width: 80, height: 80 } });
  await app.stop();
  const disk = faultyDisk({ pauseAt: join("02-convert", "design-0003.png") });
  app = await startApp({ userData: app.userData, env: disk.env });
  const runId = await workflows(app.request).start(source, [
    node("compress"),
    crop,
    node("import", shop.target),
  ]);
  await disk.paused();
  await app.kill();

  app = await startApp({ userData: app.userData });
  const interrupted = await workflows(app.request).settled(runId);
  expect([outline(interrupted), interrupted.error]).toEqual([
    "failed: done failed pending",
    "进程退出导致任务中断",
  ]);
  expect(readdirSync(join(interrupted.runDir, "02-convert"))).toHaveLength(3);

  const done = await workflows(app.request).retry(runId, "convert");
  expect(readdirSync(join(done.runDir, "02-convert"))).toEqual(readdirSync(source));
  expect(await archived(app, shop)).toHaveLength(6);
});

async function startShop() {
  const userData = tempDir();
  await installTinyModel(userData);
  const app = await startApp({ userData });
  await app.request("settings:set", { riskLibraryRoot: tempDir() });
  return { app, shop: (await makeLibrary(app)).shops[0] };
}

function ban(app: TestApp, imagePath: string): Promise<unknown> {
  return app.request("risk:create", { imagePath, category: "trademark", title: "" });
}

async function archived(app: TestApp, { target }: Shop) {
  return (await app.request("images:list", { ...target, limit: 100, offset: 0 })).items;
}
