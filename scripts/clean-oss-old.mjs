// Deletes all of the release folder but the feed files and one version: clean-oss-old --keep X.Y.Z [--dry-run]

import { parseArgs } from "node:util";
import { fmtSize, isFeedFile } from "./lib/artifacts.mjs";
import { elementTexts, ReleaseBucket } from "./lib/oss.mjs";
import { runTool } from "./lib/tool.mjs";

/** @typedef {{ key: string, size: number }} StoredObject */

const USAGE = "用法: clean-oss-old --keep X.Y.Z [--dry-run]（--keep 必填，纯数字版本号）";

await runTool(async () => {
  const bucket = new ReleaseBucket();
  const { version, isDryRun } = readOptions();
  const objects = await listAll(bucket);
  if (objects.length === 0) return console.log("==> prefix 下无对象，无事可做");

  const outdated = chooseOutdated(objects, version);
  console.log(`==> Bucket: ${bucket.name}    prefix: ${bucket.prefix}`);
  console.log(`==> 保留版本: ${version}    共 ${objects.length} 个对象，待删 ${outdated.length} 个`);
  if (isDryRun) console.log("==> 模式: DRY-RUN（不删除，仅打印清单）");
  console.log();

  for (const { key, size } of outdated) {
    console.log(`  ${isDryRun ? "🔍" : "🗑"}  ${key}  ${fmtSize(size, 1)}`);
    if (!isDryRun) await deleteOne(bucket, key);
  }

  const freedBytes = outdated.reduce((sum, { size }) => sum + size, 0);
  const freed = fmtSize(freedBytes, 1);
  if (isDryRun) console.log(`\n🔍 Dry-run 完成：将释放 ${freed}。确认无误后去掉 --dry-run 执行删除`);
  else console.log(`\n✅ 清理完成：删除 ${outdated.length} 个文件，释放 ${freed}`);
});

/** An unknown option is refused too: it may be a mistyped "--dry-run". */
function readOptions() {
  try {
    const { values } = parseArgs({ options: { keep: { type: "string" }, "dry-run": { type: "boolean" } } });
    const { keep = "", "dry-run": isDryRun } = values;
    if (/^\d+\.\d+\.\d+$/.test(keep)) return { version: keep, isDryRun };
  } catch {}
  throw new Error(USAGE);
}

/** @param {ReleaseBucket} bucket */
async function listAll(bucket) {
  /** @type {StoredObject[]} */
  const objects = [];
  for (;;) {
    const marker = objects.at(-1)?.key;
    const query = { prefix: `${bucket.prefix}/`, "max-keys": "1000", ...(marker && { marker }) };
    const { ok, status, body } = await bucket.send("GET", "", { query });
    if (!ok) throw new Error(`ListObjects ${status}: ${body.slice(0, 300)}`);

    const sizes = elementTexts(body, "Size");
    objects.push(
      ...elementTexts(body, "Key").map((key, index) => ({ key, size: Number(sizes[index] ?? 0) })),
    );
    if (!body.includes("<IsTruncated>true</IsTruncated>")) return objects;
  }
}

/**
 * @param {StoredObject[]} objects
 * @param {string} version
 */
function chooseOutdated(objects, version) {
  /** @param {StoredObject} object */
  const nameOf = ({ key }) => key.slice(key.lastIndexOf("/") + 1);
  /** @param {string} name */
  const isOfVersion = (name) => name.includes(`-${version}-`) || name.includes(`-${version}.`);

  // A mistyped version would otherwise delete every installer.
  if (!objects.map(nameOf).some(isOfVersion)) {
    throw new Error(`prefix 下没有版本 ${version} 的文件，未删除任何对象。请核对 --keep，或先上传该版本`);
  }
  return objects.filter((object) => !isFeedFile(nameOf(object)) && !isOfVersion(nameOf(object)));
}

/**
 * @param {ReleaseBucket} bucket
 * @param {string} key
 */
async function deleteOne(bucket, key) {
  const { ok, status } = await bucket.send("DELETE", key);
  if (!ok) throw new Error(`DELETE ${key} -> ${status}`);
}
