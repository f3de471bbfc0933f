import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { startApp } from "@kit/app";
import { filesContaining } from "@kit/files-containing";
import { loggedMessages } from "@kit/log";
import { tempDir } from "@kit/temp";
import { migrations } from "@main/services/db/migrations";
import Database from "better-sqlite3";
import { expect, it } from "vitest";

const API_KEY = "sk-0123456789-never-in-clear-text";
const configs = { aliyun: { apiKey: API_KEY, apiSecret: "", apiEndpoint: "", modelName: "" } };

/** Looks at the file from outside, while no application has it open. */
function withDatabase<T>(userData: string, use: (database: Database.Database) => T): T {
  const database = new Database(join(userData, "gravomi.db"));
  try {
    return use(database);
  } finally {
    database.close();
  }
}

async function startAndQuit(userData = tempDir()): Promise<string> {
  await (await startApp({ userData })).stop();
  return userData;
}

it("records every migration at the first start and none at the second", async () => {
  const readLedger = (userData: string) =>
    withDatabase(userData, (db) =>
      db.prepare("SELECT version FROM schema_version ORDER BY rowid").pluck().all(),
    );

  const userData = await startAndQuit();
  const ledger = readLedger(userData);

  expect(ledger).toEqual(migrations.map(({ version }) => version));
  expect(readLedger(await startAndQuit(userData))).toEqual(ledger);
});

it("shows an error box and no window for a damaged database, and leaves the file unchanged", async () => {
  const userData = await startAndQuit();
  const path = join(userData, "gravomi.db");
  const damaged = readFileSync(path).fill("damaged", 0, 4096);
  writeFileSync(path, damaged);

  const app = await startApp({ userData });

  expect({
    exitCode: await app.exited,
    errorBoxes: await app.shell.errorBoxes(),
    windows: await app.shell.windows(),
    errors: loggedMessages("ERROR", userData),
    unchanged: readFileSync(path).equals(damaged),
  }).toEqual({
    exitCode: 0,
    errorBoxes: [
      { title: "启动失败", message: expect.stringMatching(/数据库已损坏.*file is not a database/s) },
    ],
    windows: [],
    errors: [expect.stringContaining("数据库已损坏")],
    unchanged: true,
  });
});

it("keeps an API key through a crash without writing it anywhere in clear text", async () => {
  const app = await startApp();
  const { userData } = app;

  // A refused save is logged, so it is a second way for the key to get out.
  await app.shell.setSecretsAvailable(false);
  expect(await app.invoke("settings:set", { embeddingCloudConfigs: configs })).toMatchObject({
    error: { code: "E_STATE" },
  });
  await app.shell.setSecretsAvailable(true);
  await app.request("settings:set", { embeddingCloudConfigs: configs });
  await app.kill();

  expect(filesContaining(userData, API_KEY)).toEqual([]);
  const restarted = await startApp({ userData });
  expect(await restarted.request("settings:get")).toMatchObject({ embeddingCloudConfigs: configs });
});

it("has removed an earlier version's plain API key from the files by the time the window opens", async () => {
  const userData = await startAndQuit();
  withDatabase(userData, (db) =>
    db.prepare("INSERT INTO settings VALUES ('superres_api_key', ?)").run(API_KEY),
  );
  expect(filesContaining(userData, API_KEY)).toEqual(["gravomi.db"]);

  const app = await startApp({ userData });

  expect(filesContaining(userData, API_KEY)).toEqual([]);
  expect((await app.request("settings:get")).superresCloudConfigs).toEqual({ volcengine: configs.aliyun });
});
