import { localNow } from "@main/lib/local-time";
import { errorMessage, logSystemTextsWith } from "@shared/errors";
import { logFile } from "./log-file";

type LogLevel = "ERROR" | "WARN" | "INFO";
export type LogSource = "MAIN" | "RENDERER";

/** A failure that the user notices. */
export function logError(source: LogSource, message: string, stack?: string): void {
  const text = stack ? `${message}\n${stack}` : message;
  writeEntry("ERROR", source, text);
  console.error(`[${source}] ${text}`);
}

/** A degradation, one failed item of a batch, an automatic recovery. */
export function logWarn(source: LogSource, message: string): void {
  writeEntry("WARN", source, message);
  console.warn(`[${source}] ${message}`);
}

/** Progress and changes of state, on the console only. */
export function logInfo(source: LogSource, message: string): void {
  console.log(`[${source}] ${message}`);
}

export function describeError(error: unknown): { message: string; stack?: string } {
  return { message: errorMessage(error), stack: error instanceof Error ? error.stack : undefined };
}

/** Logs what nothing else caught or tells, and lets the process go on. */
export function initGlobalErrorCapture(): void {
  process.on("uncaughtException", (error) => logUncaught("未捕获异常", error));
  process.on("unhandledRejection", (reason) => logUncaught("未处理的 Promise 拒绝", reason));
  // Once the terminal is gone every console line fails; logging that as uncaught would never end.
  for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {});
  logSystemTextsWith((text) => logWarn("MAIN", text));
}

function logUncaught(prefix: string, error: unknown): void {
  const { message, stack } = describeError(error);
  logError("MAIN", `${prefix}: ${message}`, stack);
}

function writeEntry(level: LogLevel, source: LogSource, text: string): void {
  try {
    logFile().append(`\n=== ${localNow()} [${source}] [${level}] ===\n${text}\n`);
  } catch {
    // Logging never breaks its caller, and the console still gets the line.
  }
}
