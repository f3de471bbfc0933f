import { EventEmitter } from "node:events";
import { setTimeout as sleep } from "node:timers/promises";
import type { Lifecycle, QuitRequest } from "./desktop-shell";
import { claimUserDataDir } from "./private-folders";
import { type HolderState, requestSingleInstanceLock } from "./single-instance";

/** The life of the process as both shells have it; they differ in how it ends. */
export class ProcessLifecycle implements Lifecycle {
  private readonly events = new EventEmitter();
  private state: HolderState = "running";

  constructor(
    private readonly userDataDir: string,
    readonly exit: (code: number) => void,
  ) {}

  requestSingleInstanceLock(): Promise<boolean> {
    return requestSingleInstanceLock(this.userDataDir, () => this.startedAgain());
  }

  async whenReady(): Promise<void> {
    claimUserDataDir(this.userDataDir);
  }

  onSecondStart(listener: () => void): void {
    this.events.on("second-start", listener);
  }

  onAllWindowsClosed(listener: () => void): void {
    this.events.on("all-windows-closed", listener);
  }

  onQuitRequest(listener: (request: QuitRequest) => void): void {
    this.events.on("quit-request", listener);
  }

  requestQuit(): void {
    this.state = "closing";
    let held = false;
    const hold = () => {
      held = true;
    };
    this.events.emit("quit-request", { hold } satisfies QuitRequest);
    if (!held) this.exit(0);
  }

  startedAgain(): HolderState {
    if (this.state === "running") this.events.emit("second-start");
    return this.state;
  }

  lastWindowClosed(): void {
    this.events.emit("all-windows-closed");
  }
}

/**
 * Everything is saved by now, and what was given up for the exit ends in a moment. Only a network drive that has
 * gone may take minutes to answer, and `process.exit` alone would wait for it.
 */
export async function endProcess(code: number): Promise<void> {
  // A port is that of another thread at work, which may be reading a file.
  const isAskingDisk = () =>
    process.getActiveResourcesInfo().some((name) => /^(FSReq|MessagePort)/.test(name));
  for (let waits = 0; isAskingDisk() && waits < 50; waits++) await sleep(20);
  if (isAskingDisk()) process.on("exit", () => process.kill(process.pid, "SIGKILL"));
  process.exit(code);
}
