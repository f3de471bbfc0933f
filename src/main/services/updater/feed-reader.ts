import { isRecord } from "@shared/is-record";
import { shell } from "@shell/index";
import { resolveDownloadUrl, type UpdateInfo } from "./rules";

/** Part of the failure's message when the folder is there but holds no feed file. */
export const NOTHING_PUBLISHED = "No published versions";

const FEED_FILES: Partial<Record<NodeJS.Platform, string>> = {
  darwin: "latest-mac.yml",
  win32: "latest.yml",
};

/** This system's feed file in the folder. */
export async function readFeed(feedUrl: string, signal: AbortSignal): Promise<UpdateInfo> {
  const url = resolveDownloadUrl(FEED_FILES[shell.info.platform] ?? "latest-linux.yml", feedUrl);
  const response = await fetch(url, { signal }).catch((error) => {
    throw new Error("连不上更新服务器，请检查网络后重试", { cause: error.cause ?? error });
  });
  const text = await response.text();
  if (response.status === 404) throw new Error(`${NOTHING_PUBLISHED}: ${url}`);
  if (!response.ok) throw new Error(`更新服务器返回 HTTP ${response.status}`);
  return parseFeed(text);
}

async function parseFeed(text: string): Promise<UpdateInfo> {
  const { parseDocument } = await import("yaml");
  const document = parseDocument(text);
  const feed: unknown = document.errors.length === 0 && document.toJS();
  // A hotel's or an office's network answers every address with its own login page, and one colon in it
  // makes it a YAML record.
  if (!isRecord(feed) || !("version" in feed || "files" in feed))
    throw new Error("更新服务器返回的版本信息无法识别");

  const files: unknown[] = Array.isArray(feed.files) ? feed.files : [];
  return {
    version: textOrNone(feed.version),
    files: files.filter(isRecord).map(({ url }) => ({ url: textOrNone(url) ?? "" })),
    releaseNotes: textOrNone(feed.releaseNotes),
  };
}

function textOrNone(value: unknown): string | undefined {
  return typeof value === "string" ? value : undefined;
}
