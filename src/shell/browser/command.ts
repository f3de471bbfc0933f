import { spawn } from "node:child_process";

/** A call of one of the system's programs. It is always an argument list, never a command line. */
export interface Command {
  program: string;
  args: string[];
  env?: Record<string, string>;
  /** On Windows, hiding the console of such a program could hide its first window too. */
  showsWindow?: boolean;
}

export interface Outcome {
  code: number | null;
  output: string;
  errorOutput: string;
}

/** Fails only when the program cannot be started, with the code "ENOENT" when it is not installed. */
export function runCommand({ program, args, env, showsWindow }: Command): Promise<Outcome> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      env: { ...process.env, ...env },
      stdio: ["ignore", "pipe", "pipe"],
      windowsHide: !showsWindow,
    });
    let output = "";
    let errorOutput = "";
    child.stdout.setEncoding("utf8").on("data", (text) => (output += text));
    child.stderr.setEncoding("utf8").on("data", (text) => (errorOutput += text));
    child.on("error", reject).on("close", (code) => resolve({ code, output, errorOutput }));
  });
}
