import { spawn } from "node:child_process";

/** A call of one of the system's programs. It is always an argument list, never a command line. */
export interface Command {
  program: string;
  args: string[];
  env?: Record<string, string>;
}

export interface Outcome {
  code: number | null;
  output: string;
  errorOutput: string;
}

/** Fails only when the program cannot be started, with the code "ENOENT" when it is not installed. */
export function runCommand({ program, args, env }: Command): Promise<Outcome> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      env: { ...process.env, ...env },
      stdio: ["ignore", "pipe", "pipe"],
      windowsHide: true,
    });
    let output = "";
    let errorOutput = "";
    child.stdout.setEncoding("utf8").on("data", (text) => (output += text));
    child.stderr.setEncoding("utf8").on("data", (text) => (errorOutput += text));
    child.on("error", reject).on("close", (code) => resolve({ code, output, errorOutput }));
  });
}

/** The script is fixed; its values arrive in environment variables, where nothing in them can run. */
export function powerShell(script: string, env: Record<string, string>): Command {
  // Left to itself, PowerShell reports an error to a pipe as an XML document, which the user would get to read.
  const prepared = `$ErrorActionPreference = 'Stop'
    $ProgressPreference = 'SilentlyContinue'
    [Console]::OutputEncoding = New-Object Text.UTF8Encoding $false
    try {
      ${script}
    } catch {
      [Console]::Error.Write($_.Exception.GetBaseException().Message)
      exit 1
    }`;
  const encoded = Buffer.from(prepared, "utf16le").toString("base64");
  return { program: "powershell.exe", args: ["-NoProfile", "-STA", "-EncodedCommand", encoded], env };
}
