// Uploads what `npm run package` has made into the release folder: publish-oss [--dry-run]

import { readFile } from "node:fs/promises";
import { extname, join } from "node:path";
import { parseArgs } from "node:util";
import { artifactFolder, FEED_FILES, fmtSize, isFeedFile, listArtifacts } from "./lib/artifacts.mjs";
import { elementTexts, ReleaseBucket } from "./lib/oss.mjs";
import { messageOf, runTool } from "./lib/tool.mjs";

/** @type {Record<string, string>} */
const CONTENT_TYPES = { ".yml": "text/yaml; charset=utf-8", ".zip": "application/zip" };

await runTool(async () => {
  const bucket = new ReleaseBucket();
  // Strict, so that a mistyped "--dry-run" publishes nothing.
  const { values } = parseArgs({ options: { "dry-run": { type: "boolean" } } });
  // The variable counts only when it is exactly "1"; "true" would still upload.
  const isDryRun = values["dry-run"] || process.env.DRY_RUN === "1";
  const names = findArtifacts(artifactFolder());

  console.log(`==> Bucket: ${bucket.name}    Endpoint: ${bucket.endpoint}`);
  console.log(`==> 主机: ${bucket.host}`);
  if (isDryRun) console.log("==> 模式: DRY-RUN（不发请求，仅打印意图）");
  console.log(`==> 待上传: ${names.length} 个文件\n`);

  const startedAt = performance.now();
  // Files go up one after another, so only one body at a time needs to be in memory. The first
  // failure ends the loop, and what was uploaded before it stays in the bucket.
  for (const [index, name] of names.entries()) {
    const place = `  [${index + 1}/${names.length}]`;
    try {
      // A dry run reads the file and builds the headers too, so it shows real sizes and fails on
      // an unreadable file just as an upload would.
      const upload = await prepareUpload(bucket, name);
      await (isDryRun ? describeUpload : uploadOne)(bucket, upload);
      const size = fmtSize(upload.body.length, 2).padStart(10);
      // Counted from before the first file, so this is the running total and not the time of this
      // one.
      const seconds = ((performance.now() - startedAt) / 1000).toFixed(1);
      console.log(`${place} ${isDryRun ? "🔍" : "✓"} ${upload.key.padEnd(40)} ${size}   (累计 ${seconds}s)`);
    } catch (error) {
      console.error(`${place} ✗ ${name}: ${messageOf(error)}`);
      // The message is already printed, so this sets the exit code and returns instead of
      // throwing, which also skips the success line and the addresses.
      process.exitCode = 1;
      return;
    }
  }

  if (isDryRun) console.log("\n🔍 Dry-run: 仅打印上传意图，未发请求。以上传为准时去掉 --dry-run");
  else console.log(`\n✅ 全部上传完成（${names.length} 个文件）`);
  if (process.env.OSS_PUBLIC_URL) printAddresses(process.env.OSS_PUBLIC_URL);
});

/** @param {string} folder */
function findArtifacts(folder) {
  let names;
  try {
    names = listArtifacts(folder);
  } catch (error) {
    // A folder that cannot be read and one without artifacts get separate messages, as only the
    // first has an underlying error to pass on.
    throw new Error(
      `无法读取 ${folder}/：${messageOf(error)}\n   请先打包 macOS 或 Windows 安装包：npm run package`,
    );
  }
  if (names.length > 0) return names;
  throw new Error(`${folder}/ 下无安装产物（dmg/zip/exe/blockmap/latest*.yml），请先打包`);
}

/**
 * @typedef {Awaited<ReturnType<typeof prepareUpload>>} Upload
 * @param {ReleaseBucket} bucket
 * @param {string} name
 */
async function prepareUpload(bucket, name) {
  const body = await readFile(join(artifactFolder(), name));
  const headers = {
    "Content-Type": contentTypeFor(name),
    "Content-Length": String(body.length),
    "Cache-Control": cacheControlFor(name),
  };
  return { key: `${bucket.prefix}/${name}`, headers, body };
}

/** @param {string} name */
function contentTypeFor(name) {
  // Installers such as .dmg and .exe, and .blockmap files, have no entry and go up as plain binary
  // data.
  return CONTENT_TYPES[extname(name).toLowerCase()] ?? "application/octet-stream";
}

/** An installer's name holds its version, while every release replaces the feed files. @param {string} name */
function cacheControlFor(name) {
  // Feed files may be cached for a minute, so clients soon see a new release.
  if (isFeedFile(name)) return "public, max-age=60, must-revalidate";
  if (name.endsWith(".blockmap")) return "public, max-age=300, must-revalidate";
  // 31536000 seconds are 365 days. Uploading different content under the same name would leave
  // caches serving the old file for that long, so changed installers need a new version.
  return "public, max-age=31536000, immutable";
}

/**
 * @param {ReleaseBucket} bucket
 * @param {Upload} upload
 */
async function uploadOne(bucket, { key, headers, body }) {
  const answer = await bucket.send("PUT", key, { headers, body });
  if (answer.ok) return;
  // The error code is taken from the body of the answer. Without one it is undefined, and the
  // brackets are left out of the message.
  const [code] = elementTexts(answer.body, "Code");
  throw new Error(
    `OSS ${answer.status} ${answer.statusText}${code ? ` [${code}]` : ""}: ${answer.body.slice(0, 200)}`,
  );
}

/**
 * @param {ReleaseBucket} bucket
 * @param {Upload} upload
 */
function describeUpload(bucket, { key, headers, body }) {
  // Takes the same arguments as the real upload, so that the loop can swap one for the other. The
  // asterisks are fixed text and show nothing of the secret, not even its length.
  console.log(`
  📄 ${key}
     url:          ${bucket.urlOf(key)}
     size:         ${fmtSize(body.length, 2)}  (${body.length} bytes)
     content-type: ${headers["Content-Type"]}
     cache-control: ${headers["Cache-Control"]}
     auth:         OSS ${bucket.accessKeyId}:********`);
}

/** @param {string} publicUrl */
function printAddresses(publicUrl) {
  console.log(`\n📦 更新源 URL:   ${publicUrl}`);
  console.log(`📄 version 文件: ${publicUrl}/${FEED_FILES.mac}`);
  console.log(`\n验证：  curl -I ${publicUrl}/${FEED_FILES.mac}`);
}
