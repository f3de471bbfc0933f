// The side of `faultyDisk` that runs in the application's process, before the application is loaded.

import fs from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { setTimeout as sleep } from "node:timers/promises";

const { unreadable, fullAtBytes, pauseAt, crashAt, pauseFile, resumeFile } = JSON.parse(
  process.env.DISK_FAULTS,
);
const { open, renameSync } = fs;
const { rename, writeFile } = fs.promises;

const isAt = (path, ending) => ending !== undefined && String(path).endsWith(ending);
const systemError = (code, text) => Object.assign(new Error(`${code}: ${text}`), { code });

// The error goes to the last argument, the callback, on the next tick, so it arrives after the
// call has returned, as from a real open.
fs.open = (path, ...rest) => {
  if (!isAt(path, unreadable)) return open(path, ...rest);
  process.nextTick(rest.at(-1), systemError("EACCES", `permission denied, open '${path}'`));
};

// Writes everything first, then cuts back: with a limit of 1000, a 1500-byte file is left at 1000
// bytes and ENOSPC is thrown, while one of exactly 1000 passes.
fs.promises.writeFile = async (path, ...rest) => {
  await writeFile(path, ...rest);
  if (fullAtBytes === undefined || fs.statSync(path).size <= fullAtBytes) return;
  fs.truncateSync(path, fullAtBytes);
  throw systemError("ENOSPC", "no space left on device, write");
};

fs.promises.rename = async (source, target) => {
  if (isAt(target, pauseAt)) {
    fs.writeFileSync(pauseFile, "");
    while (!fs.existsSync(resumeFile)) await sleep(5);
  }
  await rename(source, target);
};

// The move is finished before the kill, so the file is already at its target and no later code
// runs.
fs.renameSync = (source, target) => {
  renameSync(source, target);
  if (isAt(target, crashAt)) process.kill(process.pid, "SIGKILL");
};

// Must follow the assignments above: it carries them over to named imports of the built-in
// modules.
syncBuiltinESMExports();
