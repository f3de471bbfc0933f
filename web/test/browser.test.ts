// The built site in a real browser, with the real endpoint behind it.

import { type Browser, type BrowserContextOptions, chromium, type Page, type Route } from "playwright-core";
import { afterAll, beforeAll, expect, it, onTestFinished } from "vitest";
import { findBrowser } from "../../src/shell/browser/find-browser.mjs";
import { downloads } from "../.vitepress/theme/downloads";
import { onRequestPost } from "../functions/api/feedback";
import { fileFor } from "./built-site";
import { ENV, fakeCloud } from "./cloud";

const ORIGIN = "https://site.test";

/** Issues a token when its button is pressed. */
const FAKE_WIDGET = `{
  let token, issued = 0;
  window.turnstile = {
    render(selector, options) {
      const button = Object.assign(document.createElement("button"), { type: "button", textContent: "human" });
      button.onclick = () => options.callback((token ??= "good-" + ++issued));
      window.expireToken = options["expired-callback"];
      window.failOnce = options["error-callback"];
      document.querySelector(selector).append(button);
      return "widget";
    },
    getResponse: () => token,
    reset: () => (token = undefined),
    remove() {},
  };
}`;

/**
 * One browser serves all the tests. Each page from newPage gets a context of its own, so cookies
 * and storage do not carry over.
 */
let browser: Browser;
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findBrowser() });
});
afterAll(() => browser.close());

/**
 * Sets up the routes and the clock before the first navigation, since the page's script and timers
 * start with it. The remaining options go to the browser context.
 */
async function openSite(path: string, options: BrowserContextOptions & { hasWidget?: boolean } = {}) {
  const { hasWidget = true, ...context } = options;
  const page = await browser.newPage(context);
  onTestFinished(() => page.close());
  await page.route(`${ORIGIN}/**`, answerAsHost);
  // Aborting fires the script element's onerror, so loadTurnstile rejects and the form degrades at
  // once.
  await page.route("https://challenges.cloudflare.com/**", (route) =>
    hasWidget ? route.fulfill({ contentType: "text/javascript", body: FAKE_WIDGET }) : route.abort(),
  );
  // The form gives the widget five seconds, which a busy machine could miss.
  await page.clock.install({ time: 0 });
  // With time standing still, the limit of 5000 ms in useCaptcha cannot run out. The form then
  // degrades because of an error and not because the machine is slow.
  if (path.startsWith("/feedback")) await page.clock.pauseAt(60_000);
  await page.goto(ORIGIN + path);
  return page;
}

/**
 * Plays the host: static paths come from the build, and the endpoint runs in the test's own
 * process. There its fetch is the one that fakeCloud replaced, so nothing leaves the machine.
 */
async function answerAsHost(route: Route) {
  const sent = route.request();
  const { pathname } = new URL(sent.url());
  if (pathname !== "/api/feedback") {
    const path = fileFor(pathname);
    return route.fulfill(path ? { path } : { status: 404 });
  }
  // Playwright's request is not a web Request, which the handler expects, so one is built from its
  // parts.
  const request = new Request(sent.url(), { method: "POST", headers: sent.headers(), body: sent.postData() });
  const response = await onRequestPost({ request, env: ENV });
  // The content type is left out; the form reads the body with response.json(), which does not
  // look at it.
  return route.fulfill({ status: response.status, body: await response.text() });
}

/**
 * Fills the three fields that canSubmit demands and leaves the category alone, so a preset from
 * the address survives. The content has seven characters, above the minimum of five.
 */
async function fillIn(page: Page) {
  await page.getByLabel("称呼").fill("小王");
  await page.getByLabel("联系方式").fill("13800138000");
  await page.getByLabel("内容").fill("希望能批量改名");
  return page.getByRole("button", { name: "提交反馈" });
}

it("sends the application's feedback on a second try, with a new token and the same text", async () => {
  const cloud = fakeCloud();
  const page = await openSite("/feedback.html?v=v1.2.3&p=Windows&category=feature");
  const human = page.getByRole("button", { name: "human" });
  await human.click();
  const submit = await fillIn(page);

  // Expiry clears isReady without setting isDegraded, so the form can no longer be sent.
  await page.evaluate("expireToken()");
  expect(await submit.isDisabled()).toBe(true);
  await page.evaluate("failOnce()");
  await page.getByText("验证码组件加载失败").waitFor();
  // The fake keeps an unused token, so this press hands out "good-1" again. Its callback also ends
  // the degraded state, and the real token is sent instead of the placeholder.
  await human.click();
  await page.getByText("验证码组件加载失败").waitFor({ state: "detached" });

  cloud.chatAnswer = () => new Response("", { status: 500 });
  await submit.click();
  expect(await page.getByRole("alert").innerText()).toContain("提交失败（upstream）");
  // The failure made the form call renew, which resets the widget and clears isReady. Sending
  // waits for another press.
  expect(await submit.isDisabled()).toBe(true);

  cloud.chatAnswer = () => Response.json({ code: 0 });
  // The reset dropped the old token, so this press issues "good-2".
  await human.click();
  await submit.click();
  await page.getByText("已收到，谢谢！").waitFor();
  expect(cloud.verifications.map(({ response }) => response)).toEqual(["good-1", "good-2"]);
  // The fake records a card before it answers, so the refused first try is message 0 and the
  // second try is message 1. The text also shows that "v1.2.3" lost its "v".
  expect(JSON.stringify(cloud.messages[1])).toMatch(/功能建议.*1\.2\.3（Windows）.*小王.*希望能批量改名/);
});

it("offers the mailbox when the widget is blocked, and when the host's answer is unreadable", async () => {
  const cloud = fakeCloud();
  const page = await openSite("/feedback", { hasWidget: false });
  await page.getByText("验证码组件加载失败").waitFor();
  // The address carries no "v", so the version of the current downloads stays in the field.
  await page.getByText(`软件版本：${downloads.version}（自动）`).waitFor();

  const submit = await fillIn(page);
  await submit.click();
  // A degraded form may be sent, but it carries the placeholder token, which the fake captcha
  // service refuses.
  await page.getByText("提交失败（turnstile）").getByRole("link").waitFor();
  expect(cloud.messages).toEqual([]);

  // Playwright tries the route added last first, so this one takes the endpoint over from
  // answerAsHost.
  await page.route("**/api/feedback", (route) =>
    route.fulfill({ status: 502, body: "<h1>Bad gateway</h1>" }),
  );
  // Still enabled after the failure: renewing loads the script again, that is blocked too, and
  // isDegraded stays true.
  await submit.click();
  await page.getByText("提交失败（network）").waitFor();
});

it("leads a visitor on Windows to the installer, and from the dark landing page into the manual", async () => {
  const page = await openSite("/", { userAgent: "Windows NT 10.0", viewport: { width: 820, height: 900 } });
  // An init script works from the next navigation on, hence the reload after openSite has already
  // shown the page.
  await page.addInitScript("Object.defineProperty(navigator, 'platform', { value: 'Win32' })");
  await page.reload();
  await page.locator("body.lp-active").waitFor();
  expect(await page.getByRole("banner").getByRole("link").allInnerTexts()).toEqual(["Gravomi", "免费下载"]);

  // The section marked as current is the one for the visitor's system. It offers the same
  // installer twice, from the storage and from the repository's releases.
  const links = await page.locator("section[aria-current=true] a").all();
  const name = `Gravomi-${downloads.version}-win-x64-setup.exe`;
  expect(await Promise.all(links.map((link) => link.getAttribute("href")))).toEqual([
    downloads.win.exe,
    expect.stringContaining(`/releases/latest/download/${name}`),
  ]);

  await page.getByRole("link", { name: "首次打不开怎么办" }).click();
  await page.locator("#first-run").waitFor();
  // A link within the site loads no new document, so the class on the body goes away only if the
  // landing page removes it on leaving.
  expect(await page.locator("body.lp-active").count()).toBe(0);
});
