// The side of `faultyDisk` that runs in each thread of the application, before its code is loaded.

const fs = require("node:fs");
const { syncBuiltinESMExports } = require("node:module");
const { setTimeout: sleep } = require("node:timers/promises");

const {
  unreadable,
  fullAtBytes,
  pauseAt,
  crashAt,
  crashAtStep,
  pauseFile,
  resumeFile,
  silentFolder,
  silence,
} = JSON.parse(process.env.DISK_FAULTS);
const { existsSync, openSync, readFileSync, renameSync, writeFileSync } = fs;
const { rename } = fs.promises;

const isAt = (path, ending) => ending !== undefined && String(path).endsWith(ending);
const systemError = (code, text) => Object.assign(new Error(`${code}: ${text}`), { code });

fs.openSync = (path, ...rest) => {
  if (isAt(path, unreadable)) throw systemError("EACCES", `permission denied, open '${path}'`);
  return openSync(path, ...rest);
};

fs.writeFileSync = (file, ...rest) => {
  if (typeof file === "number" && fs.fstatSync(file).size >= fullAtBytes) {
    throw systemError("ENOSPC", "no space left on device, write");
  }
  writeFileSync(file, ...rest);
};

fs.promises.rename = async (source, target) => {
  if (isAt(target, pauseAt)) {
    fs.writeFileSync(pauseFile, "");
    while (!fs.existsSync(resumeFile)) await sleep(5);
  }
  await rename(source, target);
};

fs.renameSync = (source, target) => {
  renameSync(source, target);
  if (isAt(target, crashAt)) process.kill(process.pid, "SIGKILL");
};

const QUESTIONS = [
  [fs, ["existsSync", "lstatSync", "readdirSync", "statSync"], openSync],
  [fs.realpathSync, ["native"], openSync],
  [fs.promises, ["access", "readdir", "rm", "stat"], fs.promises.open],
];
for (const [owner, names, open] of QUESTIONS) {
  for (const name of names) {
    const ask = owner[name];
    owner[name] = (path, ...rest) => {
      const isSilent = existsSync(silence) && String(path).startsWith(readFileSync(silentFolder, "utf8"));
      // Nobody ever writes into the pipe, so the thread that opens it is held for good.
      return isSilent ? open(silence) : ask(path, ...rest);
    };
  }
}

let steps = 0;
const CHANGES = [
  [fs, ["renameSync", "unlinkSync", "writeFileSync"]],
  [fs.promises, ["copyFile", "rename", "rm", "rmdir", "writeFile"]],
];
for (const [owner, names] of crashAtStep ? CHANGES : []) {
  for (const name of names) {
    const change = owner[name];
    owner[name] = (...args) => {
      // That the library is open is noted at every start, before any operation.
      const isBelow = args.some(
        (path) =>
          typeof path === "string" &&
          path.startsWith(crashAtStep.below) &&
          !path.includes(".gravomi-library"),
      );
      const isIdle = /^(unlink|rm)/.test(name) && !fs.existsSync(args[0]);
      if (isBelow && !isIdle && ++steps === crashAtStep.step) process.kill(process.pid, "SIGKILL");
      const result = change(...args);
      // Between a move and the commit of its record there is no other change to stop at.
      if (isBelow && name === "renameSync" && ++steps === crashAtStep.step)
        process.kill(process.pid, "SIGKILL");
      return result;
    };
  }
}

syncBuiltinESMExports();
