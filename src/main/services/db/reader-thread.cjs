// A thread of `readAside`. It is started from this file's text, so it is plain JavaScript and requires
// nothing of the application. It is sent one request at a time.
/** @import { ReadRequest } from "./reader" */
const { parentPort } = require("node:worker_threads");

parentPort?.on("message", (/** @type {ReadRequest} */ request) => {
  try {
    parentPort?.postMessage({ rows: read(request) });
  } catch (error) {
    // An error that is sent to another thread arrives without its code.
    const { message, code } = /** @type {NodeJS.ErrnoException} */ (error);
    parentPort?.postMessage({ message, code });
  }
});

/** @param {ReadRequest} request */
function read({ driverPath, extensionPath, databasePath, sql, params, shape }) {
  /** @type {typeof import("better-sqlite3")} */
  const Database = require(driverPath);
  // Opened for each request, which takes a millisecond: whoever closes the file last has to be able to write it.
  const database = new Database(databasePath, { readonly: true });
  try {
    database.pragma("cache_size = -65536");
    database.loadExtension(extensionPath);
    database.function("text_matches", { deterministic: true }, textMatches);
    return database
      .prepare(sql)
      .pluck(shape === "value")
      .all(params);
  } finally {
    database.close();
  }
}

let patternSource = "";
let pattern = /(?:)/u;

/** The pattern is one of `patternOfAny`. @type {(text: string, source: string) => number} */
function textMatches(text, source) {
  if (source !== patternSource) {
    pattern = new RegExp(source, "iu");
    patternSource = source;
  }
  return Number(pattern.test(text.normalize("NFC")));
}
