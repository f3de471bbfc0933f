/*
 * Runs the check for database access as a process of its own on small made-up projects, and
 * compares its exit status and output. The sources are only text that the script searches; none of
 * them is executed.
 */
import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { tempDir } from "@kit/temp";
import { type Tree, writeTree } from "@kit/tree";
import { expect, it } from "vitest";

function check(sources: Tree) {
  const project = tempDir();
  writeTree(join(project, "src/main"), sources);
  const script = join(import.meta.dirname, "check-db-access.mjs");
  // The script looks for src/main relative to the working folder, so it sees the temporary project
  // and not this one.
  return spawnSync(process.execPath, [script], { cwd: project, encoding: "utf8" });
}

const ACCESS = "this.dbService.connection.prepare(sql)";

it("lets the data-access layer take the connection, and others open transactions", () => {
  const { status, stdout } = check({
    "services/db/migrations/index.ts": ACCESS,
    "services/vector/search.ts": ACCESS,
    "services/task/store.ts": ACCESS,
    "modules/gallery/repository.ts": ACCESS,
    "modules/gallery/image-repo.ts": ACCESS,
    "modules/gallery/structure/store-repo.ts": ACCESS,
    "modules/infringement/risk-store.ts": ACCESS,
    "modules/gallery/ipc.test.ts": ACCESS,
    "modules/gallery/ipc.ts": "const { connection } = remote; dbService.transaction(work);",
  });

  expect([status, stdout]).toEqual([0, expect.stringMatching(/^✓/)]);
});

it("names every other file that takes it", () => {
  // Kept in alphabetical order, because the reported paths are sorted before they are compared.
  // The repository one folder too deep counts as an offender: only a direct child of a module's
  // folder may bear that name.
  const offenders = {
    "index.ts": "dbService\n  .connection",
    "modules/gallery/deep/repository.ts": ACCESS,
    "modules/gallery/ipc.ts": "dbService['connection']",
    "services/task/manager.ts": "const {\n  path,\n  connection: db,\n} = this.dbService;",
  };

  const { status, stderr } = check(offenders);

  expect(status).toBe(1);
  // The first line is the headline, not a path.
  expect(stderr.trimEnd().split("\n").slice(1).sort()).toEqual(
    Object.keys(offenders).map((name) => `   src/main/${name}`),
  );
});
