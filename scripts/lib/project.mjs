import { spawn } from "node:child_process";
import { availableParallelism } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { runtimePath } from "./runtime.mjs";

const ROOT = fileURLToPath(new URL("../..", import.meta.url));

/** @param {string[]} segments */
export function fromRoot(...segments) {
  return join(ROOT, ...segments);
}

/**
 * The environment of a main process. Pictures are decoded on Node's thread pool, which has four threads
 * unless it is told otherwise before the process starts: one for each core, and some for reading files.
 */
export function mainProcessEnv() {
  return { UV_THREADPOOL_SIZE: String(availableParallelism() + 4), ...process.env };
}

/**
 * Runs a program in the project's folder, on this terminal, and gives its exit code.
 * @param {string} command
 * @param {string[]} args
 * @param {import("node:child_process").SpawnOptions} [options]
 * @returns {Promise<number>}
 */
export function run(command, args, options) {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, { cwd: ROOT, stdio: "inherit", ...options });
    // The child decides when to end. Ctrl+C reaches it from the terminal; on Windows `kill` could only crash it.
    const wait = () => {};
    const passOn = () => child.kill("SIGTERM");
    process.on("SIGINT", wait).on("SIGTERM", passOn);
    child.on("error", reject).on("exit", (code) => {
      process.off("SIGINT", wait).off("SIGTERM", passOn);
      resolve(code ?? 1);
    });
  });
}

/**
 * @param {string} command
 * @param {string[]} args
 * @param {import("node:child_process").SpawnOptions} [options]
 */
export async function runOrFail(command, args, options) {
  const code = await run(command, args, options);
  if (code !== 0) throw new Error(`命令失败: ${[command, ...args].join(" ")} (exit=${code})`);
}

/**
 * @param {string[]} args
 * @param {NodeJS.ProcessEnv} [env]
 */
export function runNode(args, env) {
  return run(runtimePath(), args, { env: { ...mainProcessEnv(), ...env } });
}

/**
 * @param {string} folder Relative to the project's.
 * @param {string[]} args
 */
export function runNpm(folder, args) {
  // On Windows npm is a batch file, which only a shell can run.
  return run("npm", args, { cwd: fromRoot(folder), shell: process.platform === "win32" });
}

/** Ends this script when a step has failed. @param {number} code */
export function exitOnFailure(code) {
  if (code !== 0) process.exit(code);
}
