/** The entry of the process that `startApp` starts: the real application on the test shell. */

import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { runApplication } from "@main/application";
import {
  CLIP_MODEL_DOWNLOAD_URL,
  EMBEDDING_MODELS,
  REMOVEBG_BUILTIN_MODELS,
  SEGMENT_BUILTIN_MODELS,
  SUPERRES_BUILTIN_MODELS,
} from "@shared/constants";
import { endProcess } from "@shell/lifecycle";
import { PageServer } from "@shell/page-server";
import { builtPages } from "@shell/page-source";
import type { MainMessage } from "@shell/protocol";
import { TestShell } from "@shell/test-shell";
import { version } from "../../package.json";
import { redirectFetch } from "./redirect-fetch";

/**
 * Both types are derived from the code below, so `TestApp` stops compiling when a control changes
 * its arguments or result.
 */
export type AppControls = typeof controls;
export type ShellRecord = ReturnType<typeof record>;

/**
 * The reply repeats `id`, which is how `TestApp.call` matches answers that arrive out of order.
 */
export type ToApp = { id: number; control: keyof AppControls; args: unknown[] };
export type FromApp = MainMessage | { kind: "window-opened" } | { kind: "exiting"; record: ShellRecord };

const userDataDir = process.argv[2]!;
// Start-up purges the temporary folder, so applications that run side by side cannot share one.
const tempDir = join(userDataDir, "tmp");
// `recursive` also accepts a folder that exists, as when an application is started again on
// earlier user data.
mkdirSync(tempDir, { recursive: true });

const pageServers: PageServer[] = [];
const shell = new TestShell({
  userDataDir,
  tempDir,
  version,
  // Each message goes to the test process and to every page server started through `servePages`.
  onSend(message) {
    tell(message);
    for (const server of pageServers) server.send(message);
  },
  onWindowOpened: () => tell({ kind: "window-opened" }),
  // The record leaves with the exit notice, since nobody can ask for it afterwards. The process
  // ends in the send callback; ending it sooner could lose the message.
  onExit: (code) => tell({ kind: "exiting", record: record() }, () => endProcess(code)),
});

/**
 * What the test process may call by name. Arguments and results cross the process channel, so they
 * have to be plain data.
 */
const controls = {
  record,
  invoke: (channel: string, args: unknown[]) => shell.invoke(channel, ...args),
  handledChannels: () => shell.bridge.handledChannels(),
  answerDialog: (paths: string | string[]) => shell.answerDialog(paths),
  setSecretsAvailable(available: boolean) {
    shell.secretsAvailable = available;
  },
  redirectFetch(domain: string, origin: string) {
    redirectFetch(domain, origin);
  },
  requestQuit: () => shell.lifecycle.requestQuit(),
  // A `Response` cannot cross the channel, so its body travels as base64 and `TestApp.fetchFile`
  // builds a new one.
  async fetchFile(url: string) {
    const response = await shell.fetchFile(url);
    const base64 = Buffer.from(await response.arrayBuffer()).toString("base64");
    return { status: response.status, headers: Object.fromEntries(response.headers), base64 };
  },
  /** The recognition models come from this server instead, as stand-ins whose digests are not checked. */
  mirrorModels(origin: string) {
    redirectFetch(new URL(CLIP_MODEL_DOWNLOAD_URL).host, origin);
    const files = [
      ...EMBEDDING_MODELS.flatMap(({ vision, text, tokenizer }) => [
        vision,
        text,
        tokenizer.vocab,
        tokenizer.merges,
      ]),
      ...SUPERRES_BUILTIN_MODELS,
      ...REMOVEBG_BUILTIN_MODELS,
      ...Object.values(SEGMENT_BUILTIN_MODELS),
    ];
    // Changes the shared entries in place, so other modules of this process that hold the same
    // objects see it too.
    for (const file of files) Object.assign(file, { sha256: "" });
  },
  async servePages(folder: string) {
    const server = await PageServer.start(shell.bridge, builtPages(folder));
    pageServers.push(server);
    return server.access;
  },
};

// A control that throws or rejects is answered with a failure, so the caller gets an error and is
// not left waiting.
process.on("message", async ({ id, control, args }: ToApp) => {
  try {
    tell({ kind: "reply", id, value: await Reflect.apply(controls[control], undefined, args) });
  } catch (error) {
    tell({ kind: "failure", id, message: String(error) });
  }
});
// The channel closes when the test process goes away, and this keeps the application from
// outliving it.
process.on("disconnect", () => process.exit(1));

await runApplication(shell);

/**
 * Copies just the plain fields of each window, because the result is sent to the test process.
 */
function record() {
  const { opened, dialogsShown, errorBoxes, openedWindows } = shell;
  const windows = openedWindows.map(({ timesFocused, closingNotice }) => ({ timesFocused, closingNotice }));
  return { opened, dialogsShown, errorBoxes, windows };
}

function tell(message: FromApp, whenSent = () => {}): void {
  process.send?.(message, whenSent);
}
