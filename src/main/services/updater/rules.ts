import { AppError } from "@shared/errors";
import { fileNameOf } from "@shared/filename";

/** What a feed says of the newest version. */
export interface UpdateInfo {
  version?: string;
  files?: { url: string }[];
  releaseNotes?: string;
}

const VERSION_CORE = /^v?(\d+)\.(\d+)\.(\d+)/;
const INSTALLER_EXTENSIONS: Partial<Record<NodeJS.Platform, string>> = { darwin: ".dmg", win32: ".exe" };

/** A suffix such as "-beta" counts for nothing, and a version that cannot be read is never newer. */
export function isSemverNewer(candidate: string, current: string): boolean {
  const theirs = VERSION_CORE.exec(candidate.trim());
  const ours = VERSION_CORE.exec(current.trim());
  if (!theirs || !ours) return false;
  const differences = [1, 2, 3].map((place) => Number(theirs[place]) - Number(ours[place]));
  return (differences.find((difference) => difference !== 0) ?? 0) > 0;
}

/** One feed lists the disk images of both kinds of Mac, and an Intel Mac cannot start the other kind's. */
export function extractDownloadUrl(
  { files = [] }: UpdateInfo,
  platform: NodeJS.Platform,
  arch: string,
): { url: string; fileName: string } | undefined {
  const urls = files.map(({ url }) => url).filter(Boolean);
  const extension = INSTALLER_EXTENSIONS[platform] ?? ".appimage";
  const installers = urls.filter((url) => url.toLowerCase().endsWith(extension));
  const candidates = installers.length > 0 ? installers : urls;
  const url = candidates.find((url) => fileNameOf(url).split(/[-.]/).includes(arch)) ?? candidates[0];
  return url === undefined ? undefined : { url, fileName: fileNameOf(url) };
}

export function resolveDownloadUrl(fileUrl: string, baseUrl: string): string {
  if (/^https?:\/\//i.test(fileUrl)) return fileUrl;
  return `${baseUrl.replace(/\/+$/, "")}/${fileUrl.replace(/^\/+/, "")}`;
}

export function assertSafeDownloadUrl(url: string): void {
  if (URL.parse(url)?.protocol === "https:") return;
  throw new AppError("E_UPDATE_BAD_URL", `更新下载链接不安全，已拒绝: ${String(url).slice(0, 200)}`);
}
