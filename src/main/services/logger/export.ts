import { appendFile } from "node:fs/promises";
import { hostname, release } from "node:os";
import { localNow } from "@main/lib/local-time";
import { shell } from "@shell/index";
import { logFile } from "./log-file";

const NO_ENTRIES = "（无错误日志记录）";

export interface ClientInfo {
  hostname: string;
  platform: string;
  appVersion: string;
  shellVersion: string;
  runtimeVersion: string;
}

/** Appends the log, under a header of facts about this machine, to the target file. */
export async function exportLogs(targetPath: string): Promise<string> {
  const log = logFile().read();
  const body = log === null ? `${NO_ENTRIES}\n` : log.toString() || NO_ENTRIES;
  await appendFile(targetPath, `${exportHeader()}\n${body}`);
  return targetPath;
}

export function getClientInfo(): ClientInfo {
  const { name, platform, version } = shell.info;
  return {
    hostname: hostname(),
    platform: `${platform} ${release()}`,
    appVersion: version,
    // The shell is part of the application and has no version of its own.
    shellVersion: `${name} Shell ${version}`,
    runtimeVersion: `Node.js ${process.versions.node}`,
  };
}

function exportHeader(): string {
  const client = getClientInfo();
  return [
    "Gravomi 错误日志导出",
    `导出时间: ${localNow()}`,
    `主机名: ${client.hostname}`,
    `平台: ${client.platform}`,
    `应用版本: ${client.appVersion}`,
    `桌面外壳: ${client.shellVersion}`,
    `运行时: ${client.runtimeVersion}`,
    `${"=".repeat(40)}\n`,
  ].join("\n");
}
