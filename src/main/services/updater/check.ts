/*
 * Asks the update feeds in order, the main one first, and turns the first usable answer into a
 * result for the pages. `checkWithFallback` queues the checks, `checkOnce` reads and judges one
 * feed, and `readInTime` bounds the wait. A throw anywhere below the loop moves on to the next
 * feed, and once all have failed the last message becomes the result's `error`.
 */
import { logWarn } from "@main/services/logger";
import { GH_FALLBACK_FEEDS, OSS_FEED_URL } from "@shared/constants";
import { errorMessage } from "@shared/errors";
import type { IpcData } from "@shared/ipc";
import { limitConcurrency } from "@shared/limit-concurrency";
import { shell } from "@shell/index";
import { NOTHING_PUBLISHED, readFeed } from "./feed-reader";
import {
  assertSafeDownloadUrl,
  extractDownloadUrl,
  isSemverNewer,
  resolveDownloadUrl,
  type UpdateInfo,
} from "./rules";

type UpdateCheckResult = IpcData<"updater:check">;

/**
 * Applies to each feed separately, so the waits add up when several do not answer.
 */
const CHECK_TIMEOUT_MS = 8000;

const NO_FEED: UpdateCheckResult = {
  hasUpdate: false,
  error: "未配置更新源（开发模式或首次安装时正常）",
};

const oneAtATime = limitConcurrency(1);

/** The first feed that answers decides, also when it has nothing newer. Never fails. */
export function checkWithFallback(): Promise<UpdateCheckResult> {
  return oneAtATime(async () => {
    // No installer updates a run from the sources.
    if (!shell.info.isPackaged) return NO_FEED;
    let lastFailure = "";
    for (const feedUrl of [OSS_FEED_URL, ...GH_FALLBACK_FEEDS]) {
      try {
        // The `await` matters: without it a rejection would leave the `try` uncaught and no
        // further feed would be asked.
        return await checkOnce(feedUrl);
      } catch (error) {
        lastFailure = errorMessage(error);
        const failed = feedUrl === OSS_FEED_URL ? "OSS 主源失败" : `${feedUrl} 失败`;
        logWarn("MAIN", `[updater] ${failed}: ${lastFailure}`);
      }
    }
    return everyFeedFailed(lastFailure || "未知错误");
  });
}

async function checkOnce(feedUrl: string): Promise<UpdateCheckResult> {
  logWarn("MAIN", `[updater] 切源尝试: ${feedUrl}`);
  const update = await readInTime(feedUrl);
  const { version, releaseNotes } = update;
  const result = { hasUpdate: isSemverNewer(version ?? "", shell.info.version), version, releaseNotes };
  const installer = extractDownloadUrl(update, shell.info.platform, shell.info.arch);
  if (!installer) return result;

  // Resolved before it is checked, so the check sees the address that is handed out. If it throws,
  // this feed counts as failed.
  const downloadUrl = resolveDownloadUrl(installer.url, feedUrl);
  assertSafeDownloadUrl(downloadUrl);
  return { ...result, downloadUrl, fileName: installer.fileName };
}

async function readInTime(feedUrl: string): Promise<UpdateInfo> {
  const deadline = new AbortController();
  const timer = setTimeout(() => deadline.abort(), CHECK_TIMEOUT_MS);
  try {
    return await readFeed(feedUrl, deadline.signal);
  } catch (error) {
    // The signal decides, not the error's type: whatever the read threw after the deadline is
    // reported as a timeout.
    if (deadline.signal.aborted) throw new Error("更新服务器没有回应，请稍后重试");
    const { cause = error } = error as Error;
    logWarn("MAIN", `[updater] 错误: ${errorMessage(cause)}`);
    throw error;
  } finally {
    clearTimeout(timer);
  }
}

function everyFeedFailed(message: string): UpdateCheckResult {
  // Sees the message of the last feed alone; earlier failures are just logged.
  if (message.includes(NOTHING_PUBLISHED)) return NO_FEED;
  logWarn("MAIN", `[updater] OSS + GH raw 全失败: ${message}`);
  return { hasUpdate: false, error: message };
}
