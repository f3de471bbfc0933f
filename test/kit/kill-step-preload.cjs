// The side of `killAtStep` that runs in the application, before its code is loaded.

const fs = require("node:fs");
const { syncBuiltinESMExports } = require("node:module");
const { basename } = require("node:path");
const Database = require("better-sqlite3");

const { step, reportFile } = JSON.parse(process.env.KILL_AT_STEP);
let stepsTaken = 0;

function takeStep(name) {
  if (++stepsTaken < step) return;
  fs.writeFileSync(reportFile, name);
  process.kill(process.pid, "SIGKILL");
}

for (const name of ["writeFile", "rename", "rm"]) {
  const original = fs.promises[name];
  fs.promises[name] = async (path, ...rest) => {
    const counts = basename(String(path)).startsWith("local-data-") && (name !== "rm" || fs.existsSync(path));
    if (counts && name !== "writeFile") takeStep(`before ${name} ${basename(path)}`);
    await original(path, ...rest);
    if (counts) takeStep(`after ${name} ${basename(path)}`);
  };
}
syncBuiltinESMExports();

// In the middle of each exchange of the library: the rows are in, the vectors not all.
const statement = Object.getPrototypeOf(new Database(":memory:").prepare("SELECT 1"));
const { run } = statement;
let isExchanging = false;
statement.run = function (...values) {
  const result = run.apply(this, values);
  if (this.source.startsWith("DELETE FROM stores")) isExchanging = true;
  if (isExchanging && this.source.startsWith("INSERT INTO vec_embeddings")) {
    isExchanging = false;
    takeStep("within the transaction");
  }
  return result;
};
