import { spawn } from "node:child_process";
import { once } from "node:events";
import { text } from "node:stream/consumers";
import { fromRoot } from "../../scripts/lib/project.mjs";

interface ScriptOptions {
  args?: string[];
  env?: Record<string, string>;
  cwd?: string;
  /** The program that runs it, where that is not the tests' own. */
  node?: string;
}

/** Runs one of the tools in `scripts` to its end. */
export async function runScript(name: string, options: ScriptOptions = {}) {
  const { args = [], env, cwd = fromRoot(), node = process.execPath } = options;
  const child = spawn(node, [fromRoot("scripts", `${name}.mjs`), ...args], {
    cwd,
    env: { ...process.env, ...env },
  });
  const [stdout, stderr, [status]] = await Promise.all([
    text(child.stdout),
    text(child.stderr),
    once(child, "close"),
  ]);
  return { status, stdout, stderr };
}
