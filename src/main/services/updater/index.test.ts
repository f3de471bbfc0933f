/*
 * Runs the updater from the IPC request, or from the timer at start, down to real HTTP answers.
 * `install` sets up a test shell, registers the handlers and puts a local server behind the host
 * of the primary feed and of the first fallback feed; only then does it stop the timers. Each test
 * scripts the servers' answers, then compares replies, window events, log lines, the state file
 * and the paths that each server was asked for. Since the timers stand still, a test has to move
 * them itself and wait with `until` for whatever comes over the network.
 */
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterTest } from "@kit/cleanup";
import { startHttpServer } from "@kit/http-server";
import { loggedMessages } from "@kit/log";
import { redirectFetch } from "@kit/redirect-fetch";
import { installTestShell, request } from "@kit/shell";
import { GH_FALLBACK_FEEDS, OSS_FEED_URL } from "@shared/constants";
import type { AppInfo } from "@shell/index";
import { describe, expect, it, vi } from "vitest";
import { registerUpdaterIpc, scheduleAutoCheck } from ".";

const HOUR_MS = 3_600_000;
const PATIENCE = { timeout: 20_000 };

/**
 * Without urls the "files:" line stays empty, which YAML reads as null and `parseFeed` as no
 * files. A version that contains a line break adds a further field, as the release notes below do.
 */
const feed = (version: string, ...urls: string[]) =>
  new Response(`version: ${version}\nfiles:\n${urls.map((url) => `  - url: ${url}\n`).join("")}`);
const status = (status: number) => new Response("", { status });

type Answer = (path: string) => Response | Promise<Response>;

/** An installed version 1.0.0. Its timers stand still until the test moves them. */
async function install(primary: Answer, fallback: Answer = () => status(500), info: Partial<AppInfo> = {}) {
  const shell = installTestShell({ isPackaged: true, platform: "win32", arch: "x64", ...info });
  const size = { width: 1280, height: 800 };
  await shell.windows.open({ size, minSize: size });
  registerUpdaterIpc();
  const feeds = {
    primary: await serve(OSS_FEED_URL, primary),
    fallback: await serve(GH_FALLBACK_FEEDS[0]!, fallback),
  };
  // Only these two are faked. `until` needs the real `setImmediate` to let network answers in, and
  // the real `Date` for its deadline.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  afterTest(() => vi.useRealTimers());
  return { shell, ...feeds, statePath: join(shell.info.userDataDir, "updater-state.json") };
}

/**
 * The returned list is still empty and grows as requests arrive, so a test can hold on to it and
 * look later.
 */
async function serve(feedUrl: string, answer: Answer) {
  const { origin, requests } = await startHttpServer(({ url }) => answer(url));
  afterTest(redirectFetch(new URL(feedUrl).host, origin));
  return requests;
}

/** `vi.waitFor` would move the timers that stand still. */
async function until(condition: () => boolean): Promise<void> {
  const deadline = Date.now() + PATIENCE.timeout;
  // Each turn hands the thread back to the event loop, without which no answer could arrive.
  while (!condition() && Date.now() < deadline) await new Promise(setImmediate);
  // Asked once more, so that running out of time fails here and not in some later line.
  expect(condition()).toBe(true);
}

describe("a check that the user asks for", () => {
  // The first login page is a plain YAML string and so no record. The second becomes a record
  // through its colon, but has neither `version` nor `files`. The last feed is older than the
  // installed 1.0.0, so a bad link disqualifies a feed even when it has nothing to offer.
  it.each([
    ["the server fails", () => status(503)],
    ["a login page answers", () => new Response("<html>请先登录</html>")],
    ["a page answers that YAML can read", () => new Response('<p style="color: red">请先登录</p>')],
    ["the link is not https", () => feed("0.9.0", "http://elsewhere.test/setup.exe")],
  ])("turns to the fallback feed when %s", async (_, primary) => {
    const { statePath } = await install(primary, () => feed("1.1.0", "setup.exe"));

    // This feed address already ends in a slash, unlike the primary one. `resolveDownloadUrl`
    // strips slashes at the joint and puts in exactly one.
    expect(await request("updater:check")).toEqual({
      hasUpdate: true,
      version: "1.1.0",
      downloadUrl: `${GH_FALLBACK_FEEDS[0]}setup.exe`,
      fileName: "setup.exe",
    });
    // `lastCheckAt` stays unwritten, so asking by hand does not put off the next check at start.
    expect(existsSync(statePath)).toBe(false);
  });

  it("believes a primary feed that has nothing newer", async () => {
    const { fallback } = await install(() => feed("1.0.0"));

    // The empty list shows that the fallback server was never asked.
    expect([await request("updater:check"), fallback]).toEqual([{ hasUpdate: false, version: "1.0.0" }, []]);
  });

  it("gives up a silent feed after eight seconds, and only then begins the next check", async () => {
    const silence = new Promise<Response>(() => {});
    const answers = [silence, feed("1.2.0")];
    const { primary } = await install(
      () => answers.shift()!,
      () => feed("1.1.0"),
    );

    const checks = Promise.all([request("updater:check"), request("updater:check")]);
    // The request has to be under way before the clock moves. Moved too early, it would find no
    // timer to fire, and the first check would wait forever.
    await until(() => primary.length > 0);
    vi.advanceTimersByTime(8000);

    expect(await checks).toMatchObject([{ version: "1.1.0" }, { version: "1.2.0" }]);
    // The order is the proof: the primary feed is tried a second time only after the first check
    // has gone on to its fallback.
    expect(loggedMessages("WARN")).toEqual([
      `[updater] 切源尝试: ${OSS_FEED_URL}`,
      "[updater] OSS 主源失败: 更新服务器没有回应，请稍后重试",
      `[updater] 切源尝试: ${GH_FALLBACK_FEEDS[0]}`,
      `[updater] 切源尝试: ${OSS_FEED_URL}`,
    ]);
  });

  // The primary's 500 is not what the user reads; the last failure is. A 404 means that nothing is
  // published there, and gets the same words as a missing feed.
  it.each([
    [502, "更新服务器返回 HTTP 502"],
    [404, "未配置更新源（开发模式或首次安装时正常）"],
  ])("tells why every feed failed, the last with %i", async (code, error) => {
    await install(
      () => status(500),
      () => status(code),
    );

    expect(await request("updater:check")).toEqual({ hasUpdate: false, error });
  });

  // Version 2.0.0 would be an update, so only the lack of packaging can explain the answer.
  it("asks nobody in a run from the sources, and says so", async () => {
    const { primary } = await install(() => feed("2.0.0"), undefined, { isPackaged: false });

    const error = "未配置更新源（开发模式或首次安装时正常）";
    expect([await request("updater:check"), primary]).toEqual([{ hasUpdate: false, error }, []]);
  });
});

describe("the check at start", () => {
  it.each([
    ["darwin", "arm64", "Gravomi-1.1.0-mac-arm64.dmg"],
    ["darwin", "x64", "Gravomi-1.1.0-mac-x64.dmg"],
    ["win32", "x64", "Gravomi-1.1.0-win-x64-setup.exe"],
  ] as const)("offers %s on %s its own installer", async (platform, arch, fileName) => {
    // Archives come before disk images and arm64 before x64, so taking the first entry would be
    // wrong on either Mac. For x64 the list shrinks to the two .dmg files, and then to the one
    // with "x64" among its name parts.
    const macFiles = ["arm64.zip", "x64.zip", "arm64.dmg", "x64.dmg"].map(
      (end) => `Gravomi-1.1.0-mac-${end}`,
    );
    const folder: Record<string, Response> = {
      "/releases/latest-mac.yml": feed("1.1.0\nreleaseNotes: 更快", ...macFiles),
      "/releases/latest.yml": feed("1.1.0\nreleaseNotes: 更快", "Gravomi-1.1.0-win-x64-setup.exe"),
    };
    const { shell } = await install((path) => folder[path] ?? status(404), undefined, { platform, arch });

    scheduleAutoCheck();
    vi.advanceTimersByTime(3000);

    await until(() => shell.events.length > 0);
    const downloadUrl = `${OSS_FEED_URL}/${fileName}`;
    const offer = { version: "1.1.0", currentVersion: "1.0.0", releaseNotes: "更快", downloadUrl, fileName };
    expect(shell.events).toEqual([
      { channel: "updater:found", payload: { hasUpdate: true, platform, ...offer } },
    ]);
  });

  // Five hours ago is too recent and sets no timer; seven hours ago sets one. A state without a
  // time, or one that cannot be parsed, counts as no check so far.
  it.each([
    [`{"lastCheckAt":${Date.now() - 5 * HOUR_MS}}`, 0],
    [`{"lastCheckAt":${Date.now() - 7 * HOUR_MS}}`, 1],
    ["{}", 1],
    ["no JSON", 1],
  ])("runs at most once in six hours (%#)", async (state, timers) => {
    const { statePath } = await install(() => status(500));
    writeFileSync(statePath, state);

    scheduleAutoCheck();

    // The clock is not moved, so the check itself does not run; a waiting timer is proof enough.
    expect(vi.getTimerCount()).toBe(timers);
  });

  it.each([
    ["every feed fails", () => status(500)],
    ["the newer version has no installer", () => feed("1.1.0")],
  ])("is noted, and offers nothing, when %s", async (_, primary) => {
    const { shell, statePath } = await install(primary);
    const startedAt = Date.now();

    scheduleAutoCheck();
    vi.advanceTimersByTime(3000);

    await until(() => existsSync(statePath));
    // A whole further check gives a late event time to turn up before the list is read.
    await request("updater:check");
    // A failed check is noted as well, so it also counts toward the six hours.
    expect(JSON.parse(readFileSync(statePath, "utf8")).lastCheckAt).toBeGreaterThanOrEqual(startedAt);
    expect(shell.events).toEqual([]);
  });
});

it("opens nothing but https", async () => {
  const { shell } = await install(() => status(500));

  // The last two are no absolute addresses: `URL.parse` gives null for them, and so no protocol
  // that could match.
  for (const url of ["http://127.0.0.1/a.exe", "file:///a.exe", "javascript:1", "a.exe", ""]) {
    await expect(request("updater:open-download", { url })).rejects.toMatchObject({
      code: "E_UPDATE_BAD_URL",
    });
  }
  await request("updater:open-download", { url: "https://host.test/a.exe" });

  // A single entry also shows that none of the refused addresses reached the system.
  expect(shell.opened).toEqual([{ kind: "link", target: "https://host.test/a.exe" }]);
});
