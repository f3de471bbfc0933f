import { cpSync } from "node:fs";
import { startApp } from "@kit/app";
import { makeImage } from "@kit/images";
import { killAtStep } from "@kit/kill-step";
import { type Host, startHost } from "@kit/lan";
import { importFolder, makeLibrary } from "@kit/library";
import { installTinyModel } from "@kit/models";
import { backupFiles, wholeLibrary } from "@kit/partner";
import { tempDir } from "@kit/temp";
import { DbService } from "@main/services/db";
import { expect, it } from "vitest";

function libraryIn(userData: string) {
  const db = new DbService();
  db.init(userData);
  try {
    return wholeLibrary(db);
  } finally {
    db.close();
  }
}

/** The user-data folder of a machine with two labelled pictures and their vectors. */
async function makeOwnLibrary(): Promise<string> {
  const userData = tempDir();
  await installTinyModel(userData);
  const app = await startApp({ userData });
  const { images } = await makeLibrary(app, { storeCodes: ["P"], images: 2, imageOptions: { seed: 50 } });
  const label = await app.request("labels:create", { name: "小狗" });
  await app.request("labels:set-images", { ids: images.map(({ id }) => id), labelIds: [label.id] });
  await app.stop();
  return userData;
}

/** Connects, refreshes after an import on the host and disconnects, as far as the kill lets it. */
async function visitHost({ host, address, library }: Host, userData: string, step: number) {
  const kill = killAtStep(step);
  const partner = await startApp({ userData, env: kill.env });
  let phase = "connect";
  try {
    await partner.request("remote:connect", address);
    phase = "refresh";
    const folder = tempDir();
    await makeImage(`${folder}/new.png`, { seed: 100 + step });
    await importFolder(host, folder, library.shops[0]);
    await partner.request("remote:refresh-snapshot");
    phase = "disconnect";
    await partner.request("remote:disconnect");
    await partner.stop();
    return "not killed";
  } catch (error) {
    return `${phase}: ${kill.killedAt() ?? error}`;
  }
}

it("has its own library back after a kill at any step, with the host switched off", {
  timeout: 300_000,
}, async () => {
  const [hosting, original] = await Promise.all([startHost({ images: 3 }), makeOwnLibrary()]);
  const own = libraryIn(original);
  expect([own.vec_embeddings?.length, own.image_labels?.length]).toEqual([2, 2]);

  const visits: { userData: string; outcome: string }[] = [];
  while (visits.at(-1)?.outcome !== "not killed" && visits.length < 20) {
    const userData = tempDir();
    cpSync(original, userData, { recursive: true });
    visits.push({ userData, outcome: await visitHost(hosting, userData, visits.length + 1) });
  }
  await hosting.host.stop();

  for (const { userData, outcome } of visits) {
    const partner = await startApp({ userData });
    await expect
      .poll(() => partner.request("remote:status"), { message: outcome })
      .toMatchObject({ mode: "local" });
    await partner.stop();
    expect([libraryIn(userData), backupFiles(userData)], outcome).toEqual([own, []]);
  }
  expect(visits.map(({ outcome }) => outcome)).toEqual([
    "connect: after writeFile local-data-backup.json.tmp",
    "connect: before rename local-data-backup.json.tmp",
    "connect: after rename local-data-backup.json.tmp",
    "connect: within the transaction",
    "refresh: within the transaction",
    "disconnect: after writeFile local-data-restore.pending",
    "disconnect: within the transaction",
    "disconnect: before rm local-data-restore.pending",
    "disconnect: after rm local-data-restore.pending",
    "disconnect: before rm local-data-backup.json",
    "disconnect: after rm local-data-backup.json",
    "not killed",
  ]);
});
