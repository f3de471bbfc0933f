/*
 * Packages the program once into a temporary folder, then checks the results as a user's machine
 * would meet them. The shared setup has to end with status 0 before a test reads `dist`. The tests
 * compare the feeds with the installers by hash and size, unpack three installers to see whose
 * binaries they hold, check the file modes in a disk image, and run the unpacked Linux folder.
 * What they unpack or strip goes into temporary folders. The last two groups are skipped where the
 * system doesn't fit.
 */
import { execFile } from "node:child_process";
import { createHash } from "node:crypto";
import { copyFileSync, cpSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { startRealWindow } from "@kit/real-window";
import { runScript } from "@kit/script";
import { tempDir } from "@kit/temp";
import { listFiles, writeTree } from "@kit/tree";
import { beforeAll, describe, expect, it } from "vitest";
import { parse } from "yaml";
import { version } from "../../package.json";

// Outside the project, whose own `node_modules` would make up for whatever a package lacks.
const dist = mkdtempSync(join(tmpdir(), "gravomi-package-"));
const named = (ending: string) => `Gravomi-${version}-${ending}`;

beforeAll(async () => {
  // An installer of another version is already there when the script starts. The listing in the
  // first test fails if it survives.
  writeTree(dist, { "Gravomi-0.0.1-mac-x64.dmg": "left by an earlier run" });
  const { status, stdout, stderr } = await runScript("package", {
    args: ["--quick"],
    env: { DIST_DIR: dist },
  });
  expect(status, stdout + stderr).toBe(0);
  // Vitest runs a function returned from `beforeAll` as the teardown, after the last test.
  return () => rmSync(dist, { recursive: true });
});

it("describes every installer in the feed file of its system, and leaves nothing else to publish", () => {
  const feeds = {
    "latest-mac.yml": ["mac-arm64.dmg", "mac-arm64.zip", "mac-x64.dmg", "mac-x64.zip"].map(named),
    "latest.yml": [named("win-x64-setup.exe")],
    "latest-linux.yml": [],
  };

  for (const [feed, urls] of Object.entries(feeds)) {
    const files = urls.map((url) => {
      const content = readFileSync(join(dist, url));
      return { url, sha512: createHash("sha512").update(content).digest("base64"), size: content.length };
    });
    expect(parse(readFileSync(join(dist, feed), "utf8"))).toMatchObject({ version, files });
  }
  // `flat(2)` turns each pair of feed and installers into plain names, so three feeds and five
  // installers give eight. Paths with a slash, such as those below `unpacked/`, are left out, and
  // the order counts as well.
  expect(listFiles(dist).filter((path) => !path.includes("/"))).toEqual(Object.entries(feeds).flat(2).sort());
});

it.each([
  ["mac-arm64.dmg", "darwin-arm64"],
  ["mac-x64.zip", "darwin-x64"],
  ["win-x64-setup.exe", "win32-x64"],
])("%s can be unpacked, and holds the program with the binaries of %s only", async (ending, machine) => {
  const folder = tempDir();

  await promisify(execFile)("7z", ["x", `-o${folder}`, join(dist, named(ending))]);

  // `app` must be a whole folder name here, so a bundle called `X.app/` isn't taken for it.
  const files = listFiles(folder).map((path) => path.replace(/^(.*?\/)?app\//, ""));
  expect(files).toEqual(
    expect.arrayContaining(["dist/main/index.js", "dist/pages/index.html", "LICENSES.md"]),
  );
  // Both `darwin/arm64` and `darwin-arm64` become `darwin-arm64`, and `win32-x64-msvc` ends at
  // `win32-x64`. A binary whose path names no system gives undefined, which fails the comparison
  // too.
  const machines = files
    .filter((path) => path.endsWith(".node"))
    .map((path) => /(darwin|win32|linux)\w*[-/]\w+/.exec(path)?.[0].replace("/", "-"));
  expect(new Set(machines)).toEqual(new Set([machine]));
});

it.runIf(process.platform === "linux")("keeps the disk image's entries writable, for `xattr`", async () => {
  const [run, folder] = [promisify(execFile), tempDir()];
  await run("7z", ["x", "-tdmg", `-o${folder}`, join(dist, named("mac-arm64.dmg"))]);

  const { stdout } = await run("xorriso", [
    "-indev",
    join(folder, listFiles(folder)[0]!),
    "-find",
    "/",
    "-exec",
    "lsdl",
  ]);

  expect(stdout).toMatch(/^-rwxr-xr-x .*\/MacOS\/Gravomi'$/m);
  // Without a match this set would be empty and pass, but the line above has already required one
  // entry. The pattern below accepts `-rw-r--r--` and `drwxr-xr-x`, and reports `-r-xr-xr-x`.
  const modes = new Set(stdout.match(/^[-d]\S{9}/gm));
  expect([...modes].filter((mode) => !/^.rw.r..r/.test(mode))).toEqual([]);
});

describe.runIf(process.platform === "linux" && process.arch === "x64")("the Linux folder", () => {
  const app = join(dist, "unpacked/linux-x64/app");

  it("passes the smoke test, which names a component that is missing", async () => {
    const smokeTest = (cwd: string) => runScript("smoke-native", { cwd, node: join(app, "node") });
    const broken = tempDir();
    copyFileSync(join(app, "package.json"), join(broken, "package.json"));
    cpSync(join(app, "node_modules"), join(broken, "node_modules"), {
      recursive: true,
      // The copy lacks this one library, so the failure has to name its component and count
      // exactly that one.
      filter: (path) => !path.endsWith("vec0.so"),
    });

    expect(await smokeTest(app)).toMatchObject({ status: 0, stdout: expect.stringContaining("全部通过") });
    expect(await smokeTest(broken)).toMatchObject({
      status: 1,
      stdout: expect.stringMatching(/FAIL {2}sqlite-vec.*1 项失败/s),
    });
  });

  it("starts by its launcher, finds the packages that it loads late, and ends with its window", async () => {
    const lateImports = `await Promise.all(["yaml", "yauzl", "fastify", "bonjour-service", "@napi-rs/keyring"].map((name) => import(name)))`;
    // Bare names are resolved from the working directory, hence `cwd`. One failed import rejects
    // the whole `Promise.all`, and Node's exit code then fails the test.
    await promisify(execFile)(join(app, "node"), ["--input-type=module", "-e", lateImports], { cwd: app });
    // With a check just made, this start asks no feed.
    const userData = writeTree(tempDir(), {
      "updater-state.json": JSON.stringify({ lastCheckAt: Date.now() }),
    });

    const { page, exited } = await startRealWindow([join(app, "../gravomi")], userData);

    expect(await page.evaluate(() => window.api.invoke("tasks:list"))).toEqual({ ok: true, data: [] });
    await page.close();
    expect(await exited).toBe(0);
    expect(readFileSync(join(userData, "logs/error.log"), "utf8")).toContain("跳过自动检查");
  });
});
