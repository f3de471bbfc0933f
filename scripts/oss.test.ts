/*
 * Runs the publishing and clean-up scripts as real processes against a small storage service on
 * this machine. `startStorage` keeps the objects in a map, answers signed requests as the service
 * would, and returns that map, the requests received and a `run` function that sends a script's
 * HTTPS traffic there. Each test starts its own storage, runs one script, and then compares the
 * exit code, the output and what the map still holds.
 */
import { createHmac } from "node:crypto";
import { type ServedRequest, startHttpServer } from "@kit/http-server";
import { runScript } from "@kit/script";
import { tempDir } from "@kit/temp";
import { type Tree, writeTree } from "@kit/tree";
import { describe, expect, it } from "vitest";

const SECRET = "the-secret-itself";
const SETTINGS = {
  OSS_ACCESS_KEY_ID: "id",
  OSS_ACCESS_KEY_SECRET: SECRET,
  OSS_BUCKET: "shop",
  OSS_ENDPOINT: "oss.test",
};

/** Checks signatures as the service does, lists two objects to a page, and refuses keys with "refused" in them. */
async function startStorage(keys: string[] = []) {
  // A map keeps the order of insertion, so its entries also show in which order the files were
  // uploaded.
  const objects = new Map(keys.map((key) => [key, ""]));

  function answer({ method, url, headers, body }: ServedRequest): Response {
    const { pathname, searchParams } = new URL(url, "https://shop.oss.test");
    const key = decodeURIComponent(pathname.slice(1));
    // The same lines that the client signs: the empty one is Content-MD5, and the key stands
    // decoded, so a name such as 发布/G.zip fails if it was signed in its encoded form.
    const signed = `${method}\n\n${headers["content-type"] ?? ""}\n${headers.date}\n/shop/${key}`;
    const signature = createHmac("sha1", SECRET).update(signed).digest("base64");
    if (
      headers.authorization !== `OSS id:${signature}` ||
      headers.host !== "shop.oss.test" ||
      key.includes("refused")
    ) {
      return new Response("<Error><Code>AccessDenied</Code></Error>", { status: 403 });
    }
    if (method === "PUT")
      objects.set(key, `${body} | ${headers["content-type"]} | ${headers["cache-control"]}`);
    if (method === "DELETE") objects.delete(key);
    return new Response(
      method === "GET" ? list(searchParams.get("prefix")!, searchParams.get("marker") ?? "") : "",
    );
  }

  function list(prefix: string, marker: string): string {
    // The marker itself is left out, so a client that passes the last key of one page gets the
    // page after it.
    const rest = [...objects.keys()].filter((key) => key.startsWith(prefix) && key > marker).sort();
    // Each object counts as exactly 1 MB, which makes the freed total easy to foretell. The
    // escaped "&" makes the client decode a key before it deletes it.
    const page = rest.slice(0, 2).map((key) => `<Key>${key.replace("&", "&amp;")}</Key><Size>1048576</Size>`);
    return `<IsTruncated>${rest.length > 2}</IsTruncated>${page.join("")}`;
  }

  const { origin, requests } = await startHttpServer(answer);
  // Preloaded into the script's process, this makes the default HTTPS agent open a plain
  // connection to the local server. The URL stays as it was, so the Host header still names
  // shop.oss.test and can be checked.
  const connectToStorage = `import https from "node:https"; import net from "node:net";
    https.globalAgent.createConnection = () => net.connect(${new URL(origin).port}, "127.0.0.1");`;

  async function run(script: string, args: string[], env: Record<string, string> = {}) {
    const NODE_OPTIONS = `--import=data:text/javascript,${encodeURIComponent(connectToStorage)}`;
    const outcome = await runScript(script, { args, env: { ...SETTINGS, NODE_OPTIONS, ...env } });
    // Checked after every run: neither the secret nor a signature may be printed. A masked "OSS
    // id:*…" passes.
    expect(outcome.stdout + outcome.stderr).not.toMatch(new RegExp(`${SECRET}|OSS id:[^*]`));
    return outcome;
  }
  return { objects, requests, run };
}

describe("publishing", () => {
  const folderOf = (files: Tree) => ({ DIST_DIR: writeTree(tempDir(), files) });

  it("uploads the installers and then the feed files, and nothing else", async () => {
    const { objects, run } = await startStorage();
    const files = {
      "latest.yml": "feed",
      "setup.exe": "exe",
      "G.DMG": "dmg",
      "G.zip": "zip",
      "a.yml": "",
      "unpacked/G.exe": "",
    };

    const { status } = await run("publish-oss", [], { ...folderOf(files), OSS_KEY_PREFIX: "发布" });

    // The feed comes last although "latest.yml" sorts before "setup.exe". "a.yml" is no feed file,
    // and the file in the subfolder is not looked at.
    expect([status, ...objects]).toEqual([
      0,
      ["发布/G.DMG", "dmg | application/octet-stream | public, max-age=31536000, immutable"],
      ["发布/G.zip", "zip | application/zip | public, max-age=31536000, immutable"],
      ["发布/setup.exe", "exe | application/octet-stream | public, max-age=31536000, immutable"],
      ["发布/latest.yml", "feed | text/yaml; charset=utf-8 | public, max-age=60, must-revalidate"],
    ]);
  });

  it("announces no version whose installer was refused", async () => {
    const { objects, run } = await startStorage();

    const { status, stderr } = await run(
      "publish-oss",
      [],
      folderOf({ "refused.exe": "", "latest.yml": "" }),
    );

    // An empty storage proves that the feed was not sent once its installer had failed.
    expect([status, objects.size]).toEqual([1, 0]);
    expect(stderr).toContain("[1/2] ✗ refused.exe: OSS 403 Forbidden [AccessDenied]");
  });

  it.each([
    [["--dry-run"], {}, 0, "https://shop.oss.test/releases/G.exe"],
    [[], { DRY_RUN: "1" }, 0, "DRY-RUN"],
    [["--dryrun"], {}, 1, "--dryrun"],
    [[], { OSS_BUCKET: "" }, 1, "❌ 缺少环境变量 OSS_BUCKET"],
    [[], { DIST_DIR: "nowhere" }, 1, "❌ 无法读取 nowhere/"],
    [[], { DIST_DIR: "docs" }, 1, "❌ docs/ 下无安装产物"],
  ])("sends nothing with %j and %j", async (args, env, exitCode, text) => {
    const { requests, run } = await startStorage();

    // A row's settings come last, so its `DIST_DIR` replaces the prepared folder.
    const { status, stdout, stderr } = await run("publish-oss", args, {
      ...folderOf({ "G.exe": "" }),
      ...env,
    });

    expect([status, requests, stdout + stderr]).toEqual([exitCode, [], expect.stringContaining(text)]);
  });
});

describe("the clean-up", () => {
  // "releases-old/" begins like the prefix "releases" and is spared only because the listing asks
  // for "releases/".
  const KEPT = [
    "releases-old/a.dmg",
    "releases/G-0.5.1-mac-x64.dmg",
    "releases/G-0.5.1.zip",
    "releases/latest.yml",
  ];
  // "0.5.10" begins with the kept "0.5.1", but a "0" follows where the script wants "-" or ".", so
  // it is outdated.
  const OUTDATED = ["releases/G-0.5.0-mac.zip", "releases/G-0.5.10-mac-x64.dmg", "releases/旧 a&b.txt"];

  it("leaves one version and the feed files, on however many pages they are listed", async () => {
    const { objects, run } = await startStorage([...KEPT, ...OUTDATED]);

    const { status, stdout } = await run("clean-oss-old", ["--keep", "0.5.1"]);

    // Six objects lie below the prefix, so the listing takes three pages of two. Stopping after
    // the first would leave outdated files behind.
    expect([status, [...objects.keys()]]).toEqual([0, KEPT]);
    expect(stdout).toContain("删除 3 个文件，释放 3.0 MB");
  });

  it.each([
    ["--keep 0.5.1 --dry-run", 0, "共 6 个对象，待删 3 个"],
    ["--keep 0.5.2", 1, "没有版本 0.5.2 的文件"],
    ["--keep 0.5.1 --dryrun", 1, "❌ 用法"],
    ["--keep v0.5.1", 1, "❌ 用法"],
    ["--keep", 1, "❌ 用法"],
  ])("deletes nothing with %s", async (args, exitCode, text) => {
    const { objects, run } = await startStorage([...KEPT, ...OUTDATED]);

    const { status, stdout, stderr } = await run("clean-oss-old", args.split(" "));

    // All 7 objects remain, while the dry run counts 6, as the one in "releases-old/" is not
    // listed.
    expect([status, objects.size, stdout + stderr]).toEqual([exitCode, 7, expect.stringContaining(text)]);
  });

  it.each([
    [{ OSS_ACCESS_KEY_SECRET: "wrong" }, "❌ ListObjects 403"],
    [{}, "❌ DELETE releases/A-refused -> 403"],
  ])("stops at a refusal (%#)", async (env, text) => {
    // This key sorts before the other outdated ones, so its refusal comes first and all 8 objects
    // remain. Listing still works in the second row, because the prefix travels in the query and
    // the request's own key is empty.
    const { objects, run } = await startStorage(["releases/A-refused", ...KEPT, ...OUTDATED]);

    const { status, stderr } = await run("clean-oss-old", ["--keep", "0.5.1"], env);

    expect([status, objects.size, stderr]).toEqual([1, 8, expect.stringContaining(text)]);
  });
});
