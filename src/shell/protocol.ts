/** What the bridge in the page and the shell in the main process agree on. */

import type { PixelSize } from "@shared/types";

export const SOCKET_ROUTE = "/bridge";

/** Followed by the path part of a `gravomi-file` address. */
export const FILE_ROUTE = "/file";

export type PageMessage =
  | { kind: "request"; id: number; channel: string; args: unknown[] }
  | { kind: "message"; channel: string; payload: unknown };

export type MainMessage =
  | { kind: "reply"; id: number; value: unknown }
  | { kind: "failure"; id: number; message: string }
  | { kind: "event"; channel: string; payload: unknown }
  | { kind: "closing"; notice: string };

export interface BridgeOptions {
  minSize?: PixelSize;
}

/**
 * A page cannot learn where a file lies, but DevTools can. The bridge calls `ASK_FOR_PATHS` with a
 * ticket, and the shell answers through the `PageFiles` object under `PAGE_FILES`.
 */
export const ASK_FOR_PATHS = "__gravomiAskForPaths";
export const PAGE_FILES = "__gravomiFiles";

export interface PageFiles {
  filesOf(ticket: number): File[];
  answer(ticket: number, paths: string[]): void;
  /** Opens the browser's own file chooser. Gives null for a folder whose path cannot be told. */
  choose(options: ChooserOptions): Promise<string[] | null>;
}

export interface ChooserOptions {
  folder?: boolean;
  multiple?: boolean;
  extensions?: string[];
}
