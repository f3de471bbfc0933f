import type { IpcArgs, IpcChannel, IpcData, IpcResult } from "@shared/ipc";
import { installShell, shell } from "@shell/index";
import { TestShell, type TestShellOptions } from "@shell/test-shell";
import { tempDir } from "./temp";

interface TypedInvoke {
  invoke<C extends IpcChannel>(channel: C, ...args: IpcArgs<C>): Promise<IpcResult<IpcData<C>>>;
}

/** The shell of the running unit test. */
export function testShell() {
  return shell as Omit<TestShell, "invoke"> & TypedInvoke;
}

/** Installs a shell on empty temporary folders, with no window yet. */
export function installTestShell(options: Partial<TestShellOptions> = {}): TestShell {
  const fresh = new TestShell({ userDataDir: tempDir(), tempDir: tempDir(), ...options });
  installShell(fresh);
  return fresh;
}

/** The data of a reply; a failure is thrown with its code, as the pages' `invoke` does. */
export function unwrap<T>(reply: IpcResult<T>): T {
  if (!reply.ok) throw Object.assign(new Error(reply.error.message), { code: reply.error.code });
  return reply.data;
}

/** A request to a handler that the running unit test has registered. */
export async function request<C extends IpcChannel>(channel: C, ...args: IpcArgs<C>): Promise<IpcData<C>> {
  return unwrap(await testShell().invoke(channel, ...args));
}
