import { useGalleryStore } from "@renderer/modules/gallery";
import { useImportWorkbench } from "@renderer/modules/import";
import { useActivePageStore } from "@renderer/stores/active-page-store";
import { useCapabilityStore } from "@renderer/stores/capability-store";
import { usePageDirtyStore } from "@renderer/stores/page-dirty-store";
import { useRemoteStore } from "@renderer/stores/remote-store";
import { useSettingsStore } from "@renderer/stores/settings-store";
import { useTaskStore } from "@renderer/stores/task-store";
import { useToastStore } from "@renderer/stores/toast-store";
import type { RemoteStatus } from "@shared/api";
import { errorCode, errorMessage } from "@shared/errors";
import type { IpcArgs, IpcChannel, IpcEventChannel, IpcEventMap, IpcResult } from "@shared/ipc";
import { cleanup } from "@testing-library/react";
import { onTestFinished, vi } from "vitest";

/** A handler returns as much of the result as its test needs, or throws as the main process would. */
export type FakeHandlers = { [C in IpcChannel]?: (...args: IpcArgs<C>) => unknown };

/**
 * Puts a bridge on `window.api` for one test of the pages. Afterwards whatever was rendered is unmounted,
 * and the shared stores and the page's storage are emptied. A channel without a handler fails.
 */
export function installFakeApi(handlers: FakeHandlers = {}) {
  const calls: { channel: IpcChannel; args: unknown[] }[] = [];
  const logged: string[] = [];
  const events = new EventTarget();

  async function invoke(channel: IpcChannel, ...args: unknown[]): Promise<IpcResult<unknown>> {
    calls.push({ channel, args });
    const handler = handlers[channel];
    if (!handler) throw new Error(`No handler for ${channel}`);
    try {
      return { ok: true, data: await Reflect.apply(handler, undefined, args) };
    } catch (error) {
      return { ok: false, error: { code: errorCode(error), message: errorMessage(error) } };
    }
  }

  function on(channel: IpcEventChannel, callback: (payload: unknown) => void): () => void {
    const listener = (event: Event) => callback((event as CustomEvent).detail);
    events.addEventListener(channel, listener);
    return () => events.removeEventListener(channel, listener);
  }

  vi.stubGlobal("api", {
    invoke,
    on,
    remoteInvoke: (channel: IpcChannel, args: unknown[]) => invoke("remote:invoke", { channel, args }),
    filePath: (file: File) => file.name,
    logClientError: (message: string) => logged.push(message),
  });
  vi.stubGlobal("__APP_VERSION__", "1.2.3");
  onTestFinished(resetPage);

  return {
    /** May be changed while the test runs. */
    handlers,
    calls,
    logged,
    /** The argument of each request that was sent on this channel. */
    sent: (channel: IpcChannel) =>
      calls.filter((call) => call.channel === channel).map((call) => call.args[0]),
    emit<E extends IpcEventChannel>(channel: E, payload: IpcEventMap[E]): void {
      events.dispatchEvent(new CustomEvent(channel, { detail: payload }));
    },
  };
}

/** Every toast of the test so far, oldest first, as "error: message". */
export function toastsShown(): string[] {
  return useToastStore
    .getState()
    .history.map(({ kind, message }) => `${kind}: ${message}`)
    .reverse();
}

/** A connection status for `useRemoteStore` or "remote:changed", with the features that the host announces. */
export function remoteStatus(mode: RemoteStatus["mode"], features: string[] = []): RemoteStatus {
  if (mode === "local") return { mode, baseUrl: null, serverInfo: null, error: null };
  const serverInfo = {
    apiVersion: 3,
    appVersion: "1.0.0",
    serverName: "host",
    features,
    libraryRoot: "/host",
  };
  return { mode, baseUrl: "http://host:5231", serverInfo, error: null };
}

function resetPage(): void {
  cleanup();
  resetStore(useRemoteStore);
  resetStore(useSettingsStore);
  resetStore(useCapabilityStore);
  resetStore(useTaskStore);
  resetStore(useToastStore);
  resetStore(useActivePageStore);
  resetStore(usePageDirtyStore);
  resetStore(useGalleryStore);
  resetStore(useImportWorkbench);
  localStorage.clear();
  sessionStorage.clear();
}

function resetStore<State>(store: { getInitialState(): State; setState(state: State): void }): void {
  store.setState(store.getInitialState());
}
