import type { PixelSize } from "@shared/types";

/**
 * Everything that the main process asks of the desktop. Nothing outside `src/shell` knows how the window
 * comes about: `createBrowserShell` opens the installed browser, `TestShell` keeps it all in memory.
 */
export interface DesktopShell {
  readonly info: AppInfo;
  readonly lifecycle: Lifecycle;
  readonly windows: Windows;
  readonly bridge: Bridge;
  readonly dialogs: Dialogs;
  readonly system: SystemOpener;
  readonly secrets: SecretStore;
}

export interface AppInfo {
  readonly name: string;
  readonly version: string;
  readonly platform: NodeJS.Platform;
  /** The processor that this copy was built for. */
  readonly arch: NodeJS.Architecture;
  /** False while the application runs from its sources. */
  readonly isPackaged: boolean;
  readonly userDataDir: string;
  /** For this data folder alone, and private to the user, as the system's own is not on every platform. */
  readonly tempDir: string;
  /** The files that ship with the application, such as the "models" folder. */
  readonly resourcesDir: string;
}

export interface Lifecycle {
  /** False when another process holds the lock; that process gets `onSecondStart`. */
  requestSingleInstanceLock(): Promise<boolean>;
  whenReady(): Promise<void>;
  onSecondStart(listener: () => void): void;
  onAllWindowsClosed(listener: () => void): void;
  /** A request that no listener holds ends the process. */
  onQuitRequest(listener: (request: QuitRequest) => void): void;
  requestQuit(): void;
  /** Closes the windows and ends the process, without a quit request. */
  exit(code: number): void;
}

export interface QuitRequest {
  hold(): void;
}

export interface Windows {
  /** The window shows the pages with the bridge, and can neither navigate nor open another one. */
  open(options: WindowOptions): Promise<AppWindow>;
  all(): AppWindow[];
}

export interface WindowOptions {
  size: PixelSize;
  minSize: PixelSize;
}

export interface AppWindow {
  isDestroyed(): boolean;
  /** Brings the window to the front, restored if it was minimised. */
  focus(): Promise<void>;
  /** Throws when the payload cannot be sent. */
  send(channel: string, payload: unknown): void;
  /** Covers the page with a notice and takes no further input. */
  showClosing(notice: string): void;
}

/** The main process's end of the pages' `api`. Values cross it as JSON. */
export interface Bridge {
  /** Throws when the channel already has a handler. */
  handle(channel: string, handler: (...args: unknown[]) => Promise<unknown>): void;
  /** One-way messages: the page waits for no answer. */
  onMessage(channel: string, listener: (payload: unknown) => void): void;
  /** The handler of the `gravomi-file` scheme; it always gets "gravomi-file://" addresses. */
  handleFileScheme(handler: (request: Request) => Promise<Response>): void;
}

/** Each dialog answers with absolute paths, or with none when it was cancelled. */
export interface Dialogs {
  openFiles(options: OpenFilesOptions): Promise<string[]>;
  /** The user may create a new folder in the dialog. */
  openFolder(options: DialogOptions): Promise<string | null>;
  /** Completes when the user has dismissed the box. */
  showError(title: string, message: string): Promise<void>;
}

export interface DialogOptions {
  title: string;
  /** The start folder; left to the system when empty. */
  defaultPath?: string;
}

export interface OpenFilesOptions extends DialogOptions {
  filters?: FileFilter[];
  multiple?: boolean;
}

export interface FileFilter {
  name: string;
  /** Without the dot. */
  extensions: readonly string[];
}

/** Each call fails with the system's own words when the system refuses. */
export interface SystemOpener {
  openLink(url: string): Promise<void>;
  openFolder(path: string): Promise<void>;
  revealFile(path: string): Promise<void>;
}

export interface SecretStore {
  /** Whether the store can be asked. It changes nothing there, so readers may call it too. */
  isAvailable(): boolean;
  encrypt(plain: string): Buffer;
  /** Throws for bytes that this user on this machine did not write. */
  decrypt(encrypted: Buffer): string;
}
