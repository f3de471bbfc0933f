/*
 * Lets the program run in tests without real windows, dialogs or a key store of the system.
 * Requests enter through `invoke` and pass through the real bridge router, while messages to the
 * pages leave through one private `send`, which hands them to `onSend` or keeps the events. Dialog
 * answers must be queued before the dialog opens; what was shown or opened piles up in arrays to
 * be read afterwards. Secrets are really encrypted, with a key file in the data folder.
 */
import { BridgeRouter } from "./bridge-router";
import type {
  AppInfo,
  AppWindow,
  DesktopShell,
  Dialogs,
  OpenFilesOptions,
  SystemOpener,
  WindowOptions,
  Windows,
} from "./desktop-shell";
import { ProcessLifecycle } from "./lifecycle";
import type { MainMessage } from "./protocol";
import { KeyedSecretStore, keyFile } from "./secret-store";

export interface TestShellOptions extends Partial<AppInfo> {
  userDataDir: string;
  tempDir: string;
  /** Gets what the windows are sent, instead of `events`. */
  onSend?(message: MainMessage): void;
  onWindowOpened?(): void;
  onExit?(code: number): void;
}

/** A desktop in memory: it answers dialogs from a queue and records what was shown, sent and opened. */
export class TestShell implements DesktopShell {
  readonly info: AppInfo;
  readonly lifecycle: ProcessLifecycle;
  readonly bridge = new BridgeRouter();
  readonly secrets: KeyedSecretStore;

  readonly events: { channel: string; payload: unknown }[] = [];
  readonly dialogsShown: (OpenFilesOptions & { kind: "files" | "folder" })[] = [];
  readonly errorBoxes: { title: string; message: string }[] = [];
  readonly opened: { kind: "link" | "folder" | "reveal"; target: string }[] = [];
  readonly openedWindows: TestWindow[] = [];
  /**
   * Read again at each key lookup, so a test can flip it at any moment, even after a key was
   * cached.
   */
  secretsAvailable = true;
  /**
   * Undefined until the lifecycle exits, which tells a running program from one that ended with
   * code 0.
   */
  exitCode?: number;

  private readonly dialogAnswers: string[][] = [];

  constructor(private readonly options: TestShellOptions) {
    const { userDataDir, tempDir } = options;
    this.info = {
      name: "Gravomi",
      version: options.version ?? "1.0.0",
      platform: options.platform ?? process.platform,
      arch: options.arch ?? process.arch,
      isPackaged: options.isPackaged ?? false,
      resourcesDir: options.resourcesDir ?? `${userDataDir}/resources`,
      userDataDir,
      tempDir,
    };
    // Only the code is recorded here; ending a process, if there is one to end, is up to `onExit`.
    this.lifecycle = new ProcessLifecycle(userDataDir, (code) => {
      this.exitCode = code;
      options.onExit?.(code);
    });
    this.secrets = new SwitchableSecretStore(userDataDir, () => this.secretsAvailable);
  }

  readonly windows: Windows = {
    open: async (options) => {
      const window = new TestWindow(options, (message) => this.send(message));
      this.openedWindows.push(window);
      this.options.onWindowOpened?.();
      return window;
    },
    // Closed windows stay in `openedWindows` for a test to inspect, but no longer count here.
    all: () => this.openedWindows.filter((window) => !window.isDestroyed()),
  };

  readonly dialogs: Dialogs = {
    openFiles: async (options) => this.showDialog("files", options),
    // Takes the first path of the queued answer. A cancelled dialog gives null here, but an empty
    // list in `openFiles`.
    openFolder: async (options) => this.showDialog("folder", options)[0] ?? null,
    showError: async (title, message) => void this.errorBoxes.push({ title, message }),
  };

  readonly system: SystemOpener = {
    openLink: async (target) => void this.opened.push({ kind: "link", target }),
    openFolder: async (target) => void this.opened.push({ kind: "folder", target }),
    revealFile: async (target) => void this.opened.push({ kind: "reveal", target }),
  };

  /** Queues the user's choice for the next dialog. A dialog that finds the queue empty is cancelled. */
  answerDialog(paths: string | string[]): void {
    // Each call is one answer for one dialog: "/a" becomes ["/a"], and ["/a", "/b"] stays
    // together.
    this.dialogAnswers.push([paths].flat());
  }

  /** A request as a page makes it: arguments and reply travel as JSON. */
  async invoke(channel: string, ...args: unknown[]): Promise<unknown> {
    // The arguments travel as one array, in which JSON turns an undefined argument into null.
    return asJson(await this.bridge.request(channel, asJson(args)));
  }

  fetchFile(url: string): Promise<Response> {
    return this.bridge.fetchFile(url);
  }

  /** What the user does with the window's close button. */
  closeWindows(): void {
    // The windows are marked before the lifecycle hears of it, so that whatever it runs finds
    // `windows.all()` empty.
    for (const window of this.openedWindows) window.destroyed = true;
    this.lifecycle.lastWindowClosed();
  }

  private send(message: MainMessage): void {
    const sent = asJson(message);
    // Without `onSend`, a `closing` message is not kept here; its notice can be read from the
    // window's `closingNotice`.
    if (this.options.onSend) this.options.onSend(sent);
    else if (sent.kind === "event") this.events.push({ channel: sent.channel, payload: sent.payload });
  }

  private showDialog(kind: "files" | "folder", options: OpenFilesOptions): string[] {
    this.dialogsShown.push({ kind, ...options });
    return this.dialogAnswers.shift() ?? [];
  }
}

class TestWindow implements AppWindow {
  destroyed = false;
  timesFocused = 0;
  closingNotice?: string;

  constructor(
    readonly options: WindowOptions,
    private readonly toPage: (message: MainMessage) => void,
  ) {}

  isDestroyed(): boolean {
    return this.destroyed;
  }

  async focus(): Promise<void> {
    this.timesFocused++;
  }

  send(channel: string, payload: unknown): void {
    this.toPage({ kind: "event", channel, payload });
  }

  showClosing(notice: string): void {
    this.closingNotice = notice;
    this.toPage({ kind: "closing", notice });
  }
}

/**
 * Refuses in the key lookup that `isAvailable`, `encrypt` and `decrypt` share, so one switch turns
 * off all three. The error is thrown before the base class is asked and is therefore not
 * remembered as a refusal: once switched on again, the store works without the 60-second wait.
 */
class SwitchableSecretStore extends KeyedSecretStore {
  constructor(
    userDataDir: string,
    private readonly isSwitchedOn: () => boolean,
  ) {
    super(() => keyFile(userDataDir));
  }

  protected override storedKey(): Buffer | undefined {
    if (!this.isSwitchedOn()) throw new Error("系统密钥存储不可用");
    return super.storedKey();
  }
}

/**
 * Brings the losses of the real transport into the tests: undefined properties vanish, dates
 * become strings, and the receiver holds a copy that later changes to the original do not reach.
 */
function asJson<T>(value: T): T {
  return JSON.parse(JSON.stringify(value));
}
