import type { PageAccess } from "./page-server";
import { ASK_FOR_PATHS, type BridgeOptions, type ChooserOptions, PAGE_FILES } from "./protocol";

/** The DevTools protocol of one page. */
export interface PageSession {
  send<Result = unknown>(method: string, params?: object): Promise<Result>;
  on<Params>(event: string, listener: (params: Params) => void): void;
}

interface RemoteObject {
  objectId?: string;
  value?: unknown;
}

/** Gives a page that has not loaded yet the secret cookie and the bridge. */
export async function preparePage(
  page: PageSession,
  { origin, cookie }: PageAccess,
  bridgeSource: string,
  options: BridgeOptions = {},
): Promise<void> {
  page.on<{ name: string; payload: string }>("Runtime.bindingCalled", ({ name, payload }) => {
    // A page that was reloaded or closed meanwhile no longer waits for the answer.
    if (name === ASK_FOR_PATHS) tellPaths(page, Number(payload)).catch(() => {});
  });

  await Promise.all([
    page.send("Network.setCookie", { ...cookie, url: origin, httpOnly: true, sameSite: "Strict" }),
    page.send("Page.enable"),
    page.send("Runtime.enable"),
    page.send("Runtime.addBinding", { name: ASK_FOR_PATHS }),
    page.send("Page.addScriptToEvaluateOnNewDocument", {
      source: `((bridgeOptions) => {\n${bridgeSource}\n})(${JSON.stringify(options)});`,
    }),
  ]);
}

/** The browser's own file chooser, for a desktop without a dialog program. */
export async function chooseInPage(page: PageSession, options: ChooserOptions): Promise<string[] | null> {
  const { result } = await page.send<{ result: RemoteObject }>("Runtime.evaluate", {
    expression: `${PAGE_FILES}.choose(${JSON.stringify(options)})`,
    userGesture: true,
    awaitPromise: true,
    returnByValue: true,
  });
  return result.value as string[] | null;
}

async function tellPaths(page: PageSession, ticket: number): Promise<void> {
  const objectGroup = `files-${ticket}`;
  const { result: files } = await page.send<{ result: RemoteObject }>("Runtime.evaluate", {
    expression: `${PAGE_FILES}.filesOf(${ticket})`,
    objectGroup,
  });
  const { result: properties } = await page.send<{ result: { name: string; value?: RemoteObject }[] }>(
    "Runtime.getProperties",
    { objectId: files.objectId, ownProperties: true },
  );
  const paths = await Promise.all(
    properties.filter(({ name }) => /^\d+$/.test(name)).map(({ value }) => pathOf(page, value)),
  );
  await page.send("Runtime.evaluate", {
    expression: `${PAGE_FILES}.answer(${ticket}, ${JSON.stringify(paths)})`,
  });
  await page.send("Runtime.releaseObjectGroup", { objectGroup });
}

/** Empty for a file that lies on no disk, such as a picture dragged out of a web page. */
function pathOf(page: PageSession, file?: RemoteObject): Promise<string> {
  return page.send<{ path: string }>("DOM.getFileInfo", { objectId: file?.objectId }).then(
    ({ path }) => path,
    () => "",
  );
}
