import { execFile } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { promisify } from "node:util";

/** "main" holds both entries and the bridge; "pages-development" also has the page of examples. */
export type BuildPart = "main" | "pages" | "pages-development";

/**
 * Gives this run's build folder with `part` in it. Test files run in several processes: the first that
 * needs a part builds it, the others wait for its outcome.
 */
export async function built(part: BuildPart): Promise<string> {
  const buildDir = process.env.GRAVOMI_TEST_BUILD;
  if (!buildDir) throw new Error("Tests that start the application belong in test/app or test/e2e");

  const claim = join(buildDir, "claims", part);
  const outcome = join(claim, "errors");
  if (claimFolder(claim)) {
    writeFileSync(`${outcome}.tmp`, await buildErrors(part, buildDir));
    renameSync(`${outcome}.tmp`, outcome);
  }
  while (!existsSync(outcome)) await sleep(50);

  const errors = readFileSync(outcome, "utf8");
  if (errors) throw new Error(`Building ${part} failed:\n${errors}`);
  return buildDir;
}

function claimFolder(path: string): boolean {
  mkdirSync(join(path, ".."), { recursive: true });
  try {
    mkdirSync(path);
    return true;
  } catch {
    return false;
  }
}

function buildErrors(part: BuildPart, buildDir: string): Promise<string> {
  const env = { ...process.env, NODE_ENV: "production" };
  return promisify(execFile)(process.execPath, ["test/kit/build-part.mjs", part, buildDir], { env }).then(
    () => "",
    (error) => String(error),
  );
}
