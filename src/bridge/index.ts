/** Runs in the window before the page's own scripts, and gives the page its only way out: `api`. */

import type { RendererApi } from "@shared/api";
import { type BridgeOptions, FILE_ROUTE } from "@shell/protocol";
import { showClosingNotice } from "./closing-notice";
import { Connection } from "./connection";
import { filePath, watchFiles } from "./file-paths";
import { keepMinimumSize, lockNavigation } from "./window-lock";

/** Set by the shell around this script. */
declare const bridgeOptions: BridgeOptions;

// The script is also put into frames and into the empty page with which the window starts.
if (window === top && location.protocol === "http:") {
  Object.defineProperties(window, {
    api: { value: Object.freeze(createApi(new Connection(showClosingNotice))), enumerable: true },
    gravomiFileBase: { value: location.origin + FILE_ROUTE },
  });
  watchFiles();
  lockNavigation();
  if (bridgeOptions.minSize) keepMinimumSize(bridgeOptions.minSize);
}

function createApi(connection: Connection): RendererApi {
  return {
    invoke: (channel, ...args) => connection.request(channel, args),
    remoteInvoke: (channel, args) => connection.request("remote:invoke", [{ channel, args }]),
    on: (channel, callback) => connection.subscribe(channel, callback),
    filePath,
    logClientError: (message, stack) => connection.post("log:client-error", { message, stack }),
  };
}
