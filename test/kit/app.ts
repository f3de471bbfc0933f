import { type ChildProcess, fork } from "node:child_process";
import { EventEmitter, once } from "node:events";
import { join } from "node:path";
import type { IpcArgs, IpcChannel, IpcData, IpcEventChannel, IpcEventMap, IpcResult } from "@shared/ipc";
import type { TaskInfo } from "@shared/types";
import { mainProcessEnv } from "../../scripts/lib/project.mjs";
import type { AppControls, FromApp, ShellRecord, ToApp } from "./app-main";
import { built } from "./built";
import { afterTest } from "./cleanup";
import { unwrap } from "./shell";
import { tempDir } from "./temp";

export interface AppOptions {
  /** A temporary folder unless given; give an earlier app's to start that one again. */
  userData?: string;
  env?: Record<string, string>;
}

/**
 * Starts the built main process with the test shell. Completes when its window is open, or when it has
 * ended without one. It is killed after the test.
 */
export async function startApp({ userData = tempDir(), env }: AppOptions = {}): Promise<TestApp> {
  const child = fork(join(await built("main"), "main", "test-app.js"), [userData], {
    env: { ...mainProcessEnv(), ...env },
    execArgv: ["--enable-source-maps"],
    stdio: ["ignore", "ignore", "pipe", "ipc"],
  });
  child.stderr?.on("data", (text) => console.error(String(text).trimEnd()));

  const app = new TestApp(child, userData);
  afterTest(() => app.kill());
  await app.started;
  return app;
}

export class TestApp {
  readonly started: Promise<void>;
  /** The exit code; null after `kill`. */
  readonly exited: Promise<number | null>;

  private readonly messages = new EventEmitter().setMaxListeners(0);
  private lastRecord?: ShellRecord;
  private lastId = 0;

  constructor(
    private readonly child: ChildProcess,
    readonly userData: string,
  ) {
    child.on("message", (message: FromApp) => this.receive(message));
    this.exited = once(child, "close").then(([code]) => code);
    const endedAtOnce = this.exited.then((code) => {
      if (!this.lastRecord) throw new Error(`The application crashed while starting (exit code ${code})`);
    });
    this.started = Promise.race([once(this.messages, "window-opened").then(() => {}), endedAtOnce]);
  }

  /** What the test shell was asked, and the user's side of it. The records outlive an orderly exit. */
  readonly shell = {
    answerDialog: (paths: string | string[]) => this.call("answerDialog", paths),
    setSecretsAvailable: (available: boolean) => this.call("setSecretsAvailable", available),
    handledChannels: () => this.call("handledChannels"),
    requestQuit: () => this.call("requestQuit"),
    opened: async () => (await this.record()).opened,
    dialogsShown: async () => (await this.record()).dialogsShown,
    errorBoxes: async () => (await this.record()).errorBoxes,
    windows: async () => (await this.record()).windows,
  };

  /** The reply envelope, exactly as a page gets it. */
  readonly invoke = <C extends IpcChannel>(channel: C, ...args: IpcArgs<C>) =>
    this.call("invoke", channel, args) as Promise<IpcResult<IpcData<C>>>;

  /** The reply's data; a failure is thrown with its code. */
  readonly request = async <C extends IpcChannel>(channel: C, ...args: IpcArgs<C>): Promise<IpcData<C>> =>
    unwrap(await this.invoke(channel, ...args));

  on<E extends IpcEventChannel>(event: E, callback: (payload: IpcEventMap[E]) => void): () => void {
    this.messages.on(event, callback);
    return () => this.messages.off(event, callback);
  }

  /** The task as it ended, however it ended. */
  async waitForTask<Result = unknown>(taskId: string): Promise<TaskInfo & { result?: Result }> {
    for (;;) {
      const someTaskEnded = once(this.messages, "task-ended");
      const task = (await this.request("tasks:list")).find((task) => task.taskId === taskId);
      if (!task) throw new Error(`There is no task ${taskId}`);
      if (task.status !== "running") return task as TaskInfo & { result?: Result };
      await Promise.race([someTaskEnded, this.exited]);
    }
  }

  /** Asks the `gravomi-file` scheme. */
  async fetchFile(url: string): Promise<Response> {
    const { base64, ...init } = await this.call("fetchFile", url);
    return new Response(Buffer.from(base64, "base64"), init);
  }

  /** Goes through the real quit sequence and gives the exit code. */
  stop(): Promise<number | null> {
    // The process may be gone before it answers.
    this.shell.requestQuit().catch(() => {});
    return this.exited;
  }

  /** Ends the process as a crash would. */
  async kill(): Promise<void> {
    this.child.kill("SIGKILL");
    await this.exited;
  }

  call<Name extends keyof AppControls>(control: Name, ...args: Parameters<AppControls[Name]>) {
    return new Promise<Awaited<ReturnType<AppControls[Name]>>>((resolve, reject) => {
      const id = ++this.lastId;
      const ended = () => reject(new Error(`The application ended before it answered ${control}`));
      this.messages.once(`reply ${id}`, (reply) =>
        "message" in reply ? reject(new Error(reply.message)) : resolve(reply.value),
      );
      this.child.send({ id, control, args } satisfies ToApp, (error) => error && ended());
      this.exited.then(ended);
    });
  }

  private async record(): Promise<ShellRecord> {
    return this.lastRecord ?? this.call("record");
  }

  private receive(message: FromApp): void {
    if (message.kind === "exiting") this.lastRecord = message.record;
    else if (message.kind === "event") this.announce(message.channel, message.payload);
    else this.messages.emit("id" in message ? `reply ${message.id}` : message.kind, message);
  }

  private announce(event: string, payload: unknown): void {
    this.messages.emit(event, payload);
    if (/^task:(finished|failed|cancelled)$/.test(event)) this.messages.emit("task-ended");
  }
}
