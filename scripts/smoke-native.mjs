// Loads the native components of the working folder, the project's or a package's "app", and tries each.
// It has to run on the runtime that ships: `npm run smoke-native`, or a package's own `node`.

import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { createRequire } from "node:module";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { messageOf } from "./lib/tool.mjs";

const require = createRequire(resolve("package.json"));
const MODEL_FILE = "resources/models/clip-vit-b32.onnx";

/** Each gives a detail for its line, or throws. */
const CHECKS = {
  "better-sqlite3": checkSqlite,
  "sqlite-vec": checkVectorSearch,
  "onnxruntime-node": checkInference,
  sharp: checkImages,
};

const { node, v8, modules } = process.versions;
console.log(`Gravomi ${require("./package.json").version} / Node ${node} (V8 ${v8}) / ABI ${modules}`);
console.log("--- 原生模块冒烟测试 ---");
let failures = 0;
for (const [name, check] of Object.entries(CHECKS)) {
  try {
    console.log(`✅ PASS  ${name}  — ${await check()}`);
  } catch (error) {
    console.log(`❌ FAIL  ${name}  — ${messageOf(error)}`);
    failures++;
  }
}
console.log(`---\n${failures === 0 ? "全部通过 ✅" : `${failures} 项失败 ❌`}`);
process.exitCode = failures === 0 ? 0 : 1;

function checkSqlite() {
  return withDatabase((db) => {
    db.exec("CREATE TABLE t (id INTEGER PRIMARY KEY, v TEXT)");
    db.prepare("INSERT INTO t (v) VALUES (?)").run("hello");
    const value = db.prepare("SELECT v FROM t WHERE id = 1").pluck().get();
    return verdict(value === "hello", `version=${require("better-sqlite3/package.json").version}`);
  });
}

function checkVectorSearch() {
  return withDatabase((db) => {
    require("sqlite-vec").load(db);
    const version = db.prepare("SELECT vec_version() as vec_version").pluck().get();
    db.exec("CREATE VIRTUAL TABLE vec_test USING vec0(embedding float[4])");
    const vectors = [
      Float32Array.of(1, 0, 0, 0),
      Float32Array.of(0, 1, 0, 0),
      Float32Array.of(0.9, 0.1, 0, 0),
    ];
    for (const [index, vector] of vectors.entries()) {
      // A bound number would arrive as a real, which the extension refuses for a row id.
      db.prepare(`INSERT INTO vec_test (rowid, embedding) VALUES (${index + 1}, ?)`).run(vector);
    }
    const nearest = db
      .prepare("SELECT rowid, distance FROM vec_test WHERE embedding MATCH ? AND k = 2 ORDER BY distance")
      .pluck()
      .all(vectors[0]);
    return verdict(
      nearest.length === 2 && nearest[0] === 1,
      `vec_version=${version}, top1=rowid ${nearest[0]}`,
    );
  });
}

async function checkInference() {
  process.env.ORT_DISABLE_TELEMETRY = "1";
  const { InferenceSession } = require("onnxruntime-node");
  if (typeof InferenceSession?.create !== "function")
    throw new Error("无法创建推理会话：缺少 InferenceSession");
  const version = `version=${require("onnxruntime-node/package.json").version}`;
  if (!existsSync(MODEL_FILE)) return `${version}（模型文件未放置，跳过推理验证）`;

  const session = await InferenceSession.create(resolve(MODEL_FILE), {
    executionProviders: ["cpu"],
    interOpNumThreads: 2,
  });
  const inputs = session.inputNames.join(",");
  await session.release();
  return `${version}, 模型会话创建成功: ${inputs}`;
}

async function checkImages() {
  const sharp = require("sharp");
  const folder = mkdtempSync(join(tmpdir(), "gravomi-smoke-"));
  try {
    const picture = sharp({ create: { width: 640, height: 480, channels: 3, background: "#336699" } });
    const path = join(folder, "test.png");
    await sharp(await picture.png().toBuffer())
      .resize(320)
      .toFile(path);
    // Read by its path, the file would stay open in libvips's cache, and Windows could not remove it.
    const { width } = await sharp(readFileSync(path)).metadata();
    return verdict(width === 320, `libvips=${sharp.versions.vips}, 缩放 640→${width}`);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

/** @param {(db: import("better-sqlite3").Database) => string} use */
function withDatabase(use) {
  const Database = require("better-sqlite3");
  const db = new Database(":memory:");
  try {
    return use(db);
  } finally {
    db.close();
  }
}

/**
 * @param {boolean} hasPassed
 * @param {string} detail
 */
function verdict(hasPassed, detail) {
  if (!hasPassed) throw new Error(detail);
  return detail;
}
