/** The application as users start it: its own entry, its own browser, no test shell. */

import { join } from "node:path";
import { startApp } from "@kit/app";
import { built } from "@kit/built";
import { makeImage, makeImages } from "@kit/images";
import { makeLibrary } from "@kit/library";
import { dropFiles } from "@kit/page";
import { startRealProcess, startRealWindow } from "@kit/real-window";
import { tempDir } from "@kit/temp";
import type { Page } from "playwright-core";
import { expect, it, vi } from "vitest";

const PATIENCE = { timeout: 30_000 };

async function commandLine(): Promise<[string, string]> {
  // Both builds are awaited, though the path needs only the folder of the first.
  const [buildDir] = await Promise.all([built("main"), built("pages")]);
  return [process.execPath, join(buildDir, "main", "index.js")];
}

/**
 * The default is evaluated at each call, so a start gets a fresh profile unless a test passes the
 * folder of an earlier one to continue with its data.
 */
async function startWindow(userData = tempDir()) {
  return startRealWindow(await commandLine(), userData);
}

/** Adds an element on top of the page that notes the paths of the files that its events bring. */
function addFileReceiver(page: Page, tag: "div" | "input") {
  return page.evaluate((tag) => {
    const element = Object.assign(document.createElement(tag), {
      id: "receiver",
      type: "file",
      multiple: true,
    });
    // The receiver covers the whole window above everything else, so a drop anywhere lands on it
    // and not on the page's own handlers.
    Object.assign(element.style, { position: "fixed", inset: "0", zIndex: "9999" });
    const note = (files: FileList) => {
      element.dataset.paths = JSON.stringify([...files].map(window.api.filePath));
    };
    element.ondrop = (event) => note(event.dataTransfer!.files);
    element.onchange = () => note((element as HTMLInputElement).files!);
    document.body.append(element);
  }, tag);
}

/**
 * The attribute appears only once an event has brought files, so the locator waits for that event
 * and needs no delay.
 */
const receivedPaths = async (page: Page) =>
  JSON.parse((await page.locator("#receiver[data-paths]").getAttribute("data-paths"))!);

it("gives the page a bridge that answers, announces and cannot be replaced", async () => {
  const { page } = await startWindow();

  const seen = await page.evaluate(async () => {
    const { api } = window;
    const themes: string[] = [];
    // Only the first change may be noted: the listener is gone before the theme turns light, so a
    // second entry would mean that unsubscribing has no effect. The announcement also has to
    // arrive before the first call is answered.
    const unsubscribe = api.on("settings:changed", ({ theme }) => themes.push(theme));
    await api.invoke("settings:set", { theme: "dark" });
    unsubscribe();
    await api.invoke("settings:set", { theme: "light" });
    // Reflect.set reports a refused write as false where a plain assignment would throw, so
    // `replaced` stays false only if both writes are refused.
    return {
      themes,
      members: Object.keys(api).sort(),
      replaced: Reflect.set(window, "api", {}) || Reflect.set(api, "invoke", null),
      refusal: await api.invoke("app:open-external", { url: "file:///etc/passwd" }),
      unknown: await Reflect.apply(api.invoke, api, ["no:such-channel"]).catch(
        (error: Error) => error.message,
      ),
    };
  });

  expect(seen).toEqual({
    themes: ["dark"],
    members: ["filePath", "invoke", "logClientError", "on", "remoteInvoke"],
    replaced: false,
    refusal: { ok: false, error: { code: "E_PARAM", message: "不支持的外部链接：file:///etc/passwd" } },
    unknown: "通道未注册: no:such-channel",
  });
  // The page's address alone is not enough: the same request, sent from the test process, is
  // refused.
  expect((await fetch(page.url())).status).toBe(403);
});

it("tells the paths of dropped and chosen files, also after a reload", async () => {
  const { page } = await startWindow();
  // The space and the Chinese characters show that paths arrive unescaped. The folder itself is
  // dropped too, after its files.
  const folder = join(tempDir(), "我的 设计");
  const files = await makeImages(folder, 3);

  await addFileReceiver(page, "div");
  await dropFiles(page.locator("#receiver"), [...files, folder]);
  expect(await receivedPaths(page)).toEqual([...files, folder]);

  await page.reload();
  await addFileReceiver(page, "input");
  const session = await page.context().newCDPSession(page);
  // An element's id is also a global name in the page, so this expression yields the input, and
  // its object id tells DevTools which element gets the files.
  const { result } = await session.send("Runtime.evaluate", { expression: "receiver" });
  await session.send("DOM.setFileInputFiles", { objectId: result.objectId, files });
  expect(await receivedPaths(page)).toEqual(files);
});

it("shows the library's pictures so that a canvas can read them back", async () => {
  const { page } = await startWindow();
  const libraryRoot = tempDir();
  await makeImage(join(libraryRoot, "狗 #1.png"), { width: 40 });

  const bytesRead = await page.evaluate(async (libraryRoot) => {
    await window.api.invoke("settings:set", { libraryRoot });
    const image = new Image();
    // Unencoded, the # would begin the fragment and cut the file name short.
    image.src = `${window.gravomiFileBase}${libraryRoot}/${encodeURIComponent("狗 #1.png")}`;
    await image.decode();
    // Drawing a picture from another origin without permission taints the canvas, and getImageData
    // then throws; getting any bytes at all is the point here.
    const canvas = new OffscreenCanvas(image.width, image.height).getContext("2d")!;
    canvas.drawImage(image, 0, 0);
    return canvas.getImageData(0, 0, image.width, image.height).data.length;
  }, libraryRoot);

  // The picture is 40 by 40, with four bytes for each pixel: 6400.
  expect(bytesRead).toBe(40 * 40 * 4);
});

it("keeps its one page, whatever tries to replace it or to open another", async () => {
  const { page, browser } = await startWindow();
  await page.evaluate(() => {
    // The mark lives in this document only, so a navigation that replaced the page would lose it
    // even if the number of pages stayed at one.
    document.body.dataset.samePage = "yes";
    location.href = "/elsewhere";
    window.open("/elsewhere");
    Object.assign(document.createElement("a"), { href: "/elsewhere", target: "_blank" }).click();
  });
  // A browser's default for a dropped picture is to open it in place of the page.
  await dropFiles(page.locator("body"), await makeImages(tempDir(), 1));

  const devTools = await browser.newBrowserCDPSession();
  // This asks the browser itself for a page, past anything that the document could prevent.
  await devTools.send("Target.createTarget", { url: "about:blank" });

  const openPages = async () =>
    (await devTools.send("Target.getTargets", { filter: [{ type: "page" }] })).targetInfos;
  // An unwanted page may exist for a moment before it is closed, hence the polling.
  await expect.poll(openPages, PATIENCE).toHaveLength(1);
  expect(await page.locator("body").getAttribute("data-same-page")).toBe("yes");
});

it("ends a second start, quits with its window, and finds its local storage again", async () => {
  const first = await startWindow();
  await first.page.evaluate(() => localStorage.setItem("kept", "yes"));

  // The second start shares the profile of the first, which is still running. It has to end by
  // itself with code 0 and add no page to the open window.
  expect(await startRealProcess(await commandLine(), first.userData).exited).toBe(0);
  expect(first.page.context().pages()).toHaveLength(1);

  await first.page.close();
  expect(await first.exited).toBe(0);

  // Local storage belongs to an origin, so the value is found only if the page comes back under
  // the same scheme, host and port as before.
  const second = await startWindow(first.userData);
  expect(await second.page.evaluate(() => localStorage.getItem("kept"))).toBe("yes");
});

it("asks before it closes during an import, and says at the next start how much was left out", async () => {
  const app = await startApp();
  const { shops } = await makeLibrary(app);
  // The helper app has to be gone before the real one starts on the same user data.
  await app.shell.requestQuit();
  await app.exited;
  const folder = tempDir();
  // Two hundred large pictures keep the import busy while the closing question is refused and then
  // accepted.
  await makeImages(folder, 200, { width: 1200 });

  const { page, exited } = await startWindow(app.userData);
  // The browser asks only for a page that has been used.
  await page.mouse.click(5, 5);
  await page.evaluate((params) => window.api.invoke("import:run", params), { folder, ...shops[0].target });
  for (const answer of ["dismiss", "accept"] as const) {
    // The wait begins before the close, so that the dialog's event cannot be missed. With
    // runBeforeUnload, close returns without waiting for the page to go, which leaves time to
    // answer.
    const question = page.waitForEvent("dialog");
    await page.close({ runBeforeUnload: true });
    await (await question)[answer]();
    // A second close is lost while the browser still refuses the first.
    if (answer === "dismiss") await page.evaluate(() => {});
  }
  expect(await exited).toBe(0);

  const next = await startWindow(app.userData);
  // How many pictures are left depends on the machine's speed, so only the total of 200 is fixed.
  await next.page.getByText(/^上次退出时没有做完：入库（200 张中还有 \d+ 张未完成）/).waitFor();
});

it("leaves no browser behind when the main process crashes", async () => {
  const { child, browser } = await startWindow();

  // SIGKILL cannot be caught, so the main process gets no chance to close its browser.
  child.kill("SIGKILL");

  await vi.waitFor(() => expect(browser.isConnected()).toBe(false), PATIENCE);
});
