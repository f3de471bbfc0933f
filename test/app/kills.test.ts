// Kills the application before each change that an operation makes to the disk, one after the other.

import { createHash } from "node:crypto";
import { cpSync, existsSync, readFileSync, renameSync, rmSync } from "node:fs";
import { basename, join, sep } from "node:path";
import { startApp, type TestApp } from "@kit/app";
import { faultyDisk } from "@kit/faulty-disk";
import { makeImage } from "@kit/images";
import { makeLibrary, takeInventory } from "@kit/library";
import { tempDir } from "@kit/temp";
import { listFiles } from "@kit/tree";
import { thumbnailService } from "@main/services/thumbnail";
import type { ImportParams } from "@shared/types";
import { expect, it } from "vitest";

const IN_ORDER = { missing: [], unregistered: [], moved: [], nonStandard: [], thumbsRepaired: 0 };
const TIME_LIMIT_MS = 10 * 60_000;

type Setting = Awaited<ReturnType<typeof setUp>>;

interface Operation {
  name: string;
  /** The files in `folder`, each a design of its own. */
  offered: string[];
  run(app: TestApp, setting: Setting): Promise<unknown>;
  /** Each image as its file's origin, its title and its labels: while nothing has happened, and afterwards. */
  before: string[];
  after: string[];
}

const [FIRST, SECOND] = ["design-0001.png 标题1 热卖", "design-0002.png 标题2 热卖"];

const OPERATIONS: Operation[] = [
  {
    name: "an import",
    offered: ["a.png", "b.jpg"],
    run: (app, { folder, target }) => runImport(app, { folder, ...target }),
    before: [FIRST, SECOND],
    after: [FIRST, SECOND, "a.png", "b.jpg"],
  },
  {
    // By another format, so that the new file has another name than the old.
    name: "a replacement",
    offered: ["new.jpg"],
    run: (app, { folder }) => app.request("images:replace", { id: 1, filePath: join(folder, "new.jpg") }),
    before: [FIRST, SECOND],
    after: ["new.jpg 标题1 热卖", SECOND],
  },
  {
    // It makes new images, which inherit nothing but the item code.
    name: "a batch replacement",
    offered: ["A_T_DOG_000001.png", "A_T_DOG_000002.jpg"],
    run: (app, { folder, target }) => runImport(app, { folder, ...target, batchReplace: true }),
    before: [FIRST, SECOND],
    after: ["A_T_DOG_000001.png", "A_T_DOG_000002.jpg"],
  },
];

it.each(OPERATIONS)(
  "keeps every design once, whole and under its own record, wherever $name is killed",
  async ({ offered, run, before, after }) => {
    const setting = await setUp(offered);
    const { userData, root } = setting;

    let step = 1;
    for (; await isKilledAt(step, setting, run); step++) {
      const app = await startApp({ userData });
      const { images: survivors, unrecorded } = await checkArchive(app, setting);
      for (const [index, image] of survivors.entries())
        expect([before[index], after[index]]).toContain(image);
      expect(survivors.length).toBeGreaterThanOrEqual(before.length);
      if (step % 2 === 0) {
        const unregistered = unrecorded.map((relPath) => ({ relPath }));
        expect(await takeInventory(app)).toMatchObject({ ...IN_ORDER, unregistered });
      }

      await run(app, setting);
      expect(await checkArchive(app, setting)).toEqual({ images: after, unrecorded: [] });
      expect(listFiles(root).filter((file) => file.includes(".tmp"))).toEqual([]);
      expect(await takeInventory(app)).toMatchObject(IN_ORDER);
      // What was replaced is in the trash.
      const everything = listFiles(root).map((file) => hashOf(join(root, file)));
      expect(everything).toEqual(expect.arrayContaining([...setting.origins.keys()]));
      await app.kill();
    }
    expect(step).toBeGreaterThan(8);
  },
  TIME_LIMIT_MS,
);

it(
  "leaves no record whose file is in the trash, wherever a deletion is killed",
  async () => {
    const setting = await setUp([]);
    const run = (app: TestApp) => app.request("images:delete", { ids: [1, 2] });

    let step = 1;
    for (; await isKilledAt(step, setting, run); step++) {
      const app = await startApp({ userData: setting.userData });
      const { images: survivors } = await checkArchive(app, setting);
      const trashed = listFiles(setting.root).filter((file) => /^_trash.*png$/.test(file));
      expect([survivors, trashed.length]).toEqual(survivors.length > 0 ? [[FIRST, SECOND], 0] : [[], 2]);
      await app.kill();
    }
    expect(step).toBeGreaterThan(4);
  },
  TIME_LIMIT_MS,
);

/** Each with the images that are there afterwards. */
const FIRST_WORKS: Record<string, [run: Operation["run"], images: string[]]> = {
  inventory: [takeInventory, [FIRST, SECOND]],
  import: [(app, { folder, target }) => runImport(app, { folder, ...target }), [FIRST, SECOND, "new.png"]],
  replacement: [
    (app, { folder }) => app.request("images:replace", { id: 2, filePath: join(folder, "new.png") }),
    [FIRST, "new.png 标题2 热卖"],
  ],
  deletion: [(app) => app.request("images:delete", { ids: [2] }), [FIRST]],
  export: [(app) => app.request("images:export", { ids: [1], outputDir: tempDir() }), [FIRST, SECOND]],
  purge: [(app) => app.request("trash:purge", { all: true }), [FIRST, SECOND]],
};

it(
  "mends a killed replacement before any other work, when the drive comes back only after the start",
  async () => {
    const setting = await setUp(["new.png"]);
    const { userData, root, folder } = setting;
    const crash = faultyDisk({ crashAt: join("小狗", "A_T_DOG_000001.png") });
    const killed = await startApp({ userData, env: crash.env });
    killed.invoke("images:replace", { id: 1, filePath: join(folder, "new.png") }).catch(() => {});
    await killed.exited;
    const backups = backUp(root, userData);

    for (const [name, [run, images]] of Object.entries(FIRST_WORKS)) {
      putBack(backups);
      const away = join(tempDir(), "drive");
      renameSync(root, away);
      const app = await startApp({ userData });
      renameSync(away, root);
      await run(app, setting);

      expect(await checkArchive(app, setting), name).toEqual({ images, unrecorded: [] });
      expect(existsSync(join(userData, "unfinished-swap.json")), name).toBe(false);
      await app.kill();
    }
  },
  TIME_LIMIT_MS,
);

async function setUp(offered: string[]) {
  const app = await startApp();
  const { root, shops, images, sources } = await makeLibrary(app, { images: 2 });
  const label = await app.request("labels:create", { name: "热卖" });
  await app.request("labels:set-images", { ids: [1, 2], labelIds: [label.id], source: "manual" });
  for (const { id } of images) await app.request("images:update-meta", { ids: [id], title: `标题${id}` });
  await app.stop();

  const folder = tempDir();
  const files = await Promise.all(
    offered.map((name, index) => makeImage(join(folder, name), { seed: 10 + index })),
  );
  const origins = new Map([...sources, ...files].map((path) => [hashOf(path), path]));
  const backups = backUp(root, app.userData);
  return { root, userData: app.userData, folder, target: shops[0].target, origins, backups };
}

function backUp(...folders: string[]) {
  return folders.map((original) => {
    const copy = tempDir();
    cpSync(original, copy, { recursive: true });
    return { original, copy };
  });
}

function putBack(backups: ReturnType<typeof backUp>): void {
  for (const { original, copy } of backups) {
    rmSync(original, { recursive: true });
    cpSync(copy, original, { recursive: true });
  }
}

/** Runs the operation on the library as it was at first. False when it has fewer steps and ends by itself. */
async function isKilledAt(step: number, setting: Setting, run: Operation["run"]): Promise<boolean> {
  const { root, userData, backups } = setting;
  putBack(backups);
  const app = await startApp({ userData, env: faultyDisk({ crashAtStep: { step, below: root } }).env });
  const isKilled = await Promise.race([
    app.exited.then(() => true),
    run(app, setting).then(
      () => false,
      () => true,
    ),
  ]);
  await (isKilled ? app.exited : app.kill());
  return isKilled;
}

/** Fails unless each record has its own file and thumbnail, and every other file is a whole design. */
async function checkArchive(app: TestApp, { root, origins }: Setting) {
  const { items } = await app.request("images:list", { limit: 100, offset: 0 });
  const details = await Promise.all(items.map(({ id }) => app.request("images:detail", { id })));
  const images = details.toSorted((a, b) => a.seq - b.seq);
  const recorded = images.map(({ filePath }) => filePath.replaceAll(sep, "/"));
  const files = listFiles(root, "A");
  expect(files).toEqual(expect.arrayContaining(recorded));
  const unrecorded = files.filter((file) => !recorded.includes(file));
  for (const file of unrecorded) expect([...origins.keys()]).toContain(hashOf(join(root, file)));

  const descriptions = images.map(async ({ filePath, fileHash, thumbPath, title, labels }) => {
    const origin = origins.get(fileHash)!;
    expect(hashOf(join(root, filePath))).toBe(fileHash);
    expect(readFileSync(thumbPath).equals(await thumbnailService.render(origin))).toBe(true);
    return [basename(origin), title, ...labels.map(({ name }) => name)].filter(Boolean).join(" ");
  });
  return { images: await Promise.all(descriptions), unrecorded };
}

async function runImport(app: TestApp, params: ImportParams): Promise<void> {
  await app.waitForTask((await app.request("import:run", params)).taskId);
}

function hashOf(path: string): string {
  return createHash("sha256").update(readFileSync(path)).digest("hex");
}
