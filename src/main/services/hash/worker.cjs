// A thread of `HashService`. It is started from this file's text, so it is plain JavaScript and requires
// nothing of the application. It is sent one request at a time.
/** @import { Digest, DigestRequest } from "./content-hash" */
const { createHash } = require("node:crypto");
const { closeSync, constants, fstatSync, fsyncSync, openSync, readSync, writeFileSync } = require("node:fs");
const { parentPort } = require("node:worker_threads");

const buffer = Buffer.allocUnsafe(1024 * 1024);

parentPort?.on("message", (/** @type {DigestRequest} */ { path, copyPath }) => {
  try {
    parentPort?.postMessage(withSource(path, (file) => (copyPath ? copy(file, copyPath) : digest(file))));
  } catch (error) {
    // An error that is sent to another thread arrives without its code.
    const { message, code } = /** @type {NodeJS.ErrnoException} */ (error);
    parentPort?.postMessage({ message, code });
  }
});

/** @type {(source: number, copyPath: string) => Digest} */
function copy(source, copyPath) {
  return withFile(copyPath, "wx", (target) => {
    const result = digest(source, (chunk) => writeFileSync(target, chunk));
    fsyncSync(target);
    return result;
  });
}

/** @type {(file: number, onChunk?: (chunk: Buffer) => void) => Digest} */
function digest(file, onChunk) {
  const hash = createHash("sha256");
  let sizeBytes = 0;
  for (let count = readSync(file, buffer); count > 0; count = readSync(file, buffer)) {
    const chunk = buffer.subarray(0, count);
    hash.update(chunk);
    onChunk?.(chunk);
    sizeBytes += count;
  }
  return { hash: hash.digest("hex"), sizeBytes };
}

/** @type {(path: string, use: (file: number) => Digest) => Digest} */
function withSource(path, use) {
  // Without the flag, opening a named pipe waits for its writer.
  return withFile(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0), (file) => {
    if (fstatSync(file).isFile()) return use(file);
    throw Object.assign(new Error("不是普通文件，无法读取"), { code: "E_FS_BAD_PATH" });
  });
}

/** @type {(path: string, flags: string | number, use: (file: number) => Digest) => Digest} */
function withFile(path, flags, use) {
  const file = openSync(path, flags);
  try {
    return use(file);
  } finally {
    closeSync(file);
  }
}
