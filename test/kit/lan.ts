// Two real applications on loopback, each with its own user-data and temporary folder.

import { once } from "node:events";
import { type AddressInfo, createServer } from "node:net";
import type { RemoteConnectParams } from "@shared/api";
import type { IpcArgs, IpcChannel, IpcData } from "@shared/ipc";
import { startApp, type TestApp } from "./app";
import { type Library, type LibraryOptions, makeLibrary } from "./library";
import { installTinyModel } from "./models";
import { unwrap } from "./shell";
import { tempDir } from "./temp";

export interface Host {
  host: TestApp;
  /** The host's. */
  library: Library;
  /** What "remote:connect" takes. */
  address: RemoteConnectParams;
}

export interface Pair extends Host {
  partner: TestApp;
  /** A request as the partner's pages make it: answered by the host, and thrown when it fails there. */
  forward<C extends IpcChannel>(channel: C, ...args: IpcArgs<C>): Promise<IpcData<C>>;
}

/** A host with a library and a tiny embedding model, and a partner without a library that is connected to it. */
export async function startPair(options?: LibraryOptions): Promise<Pair> {
  const [hosting, partner] = await Promise.all([startHost(options), startApp()]);
  await partner.request("remote:connect", hosting.address);
  const forward = async <C extends IpcChannel>(channel: C, ...args: IpcArgs<C>) =>
    unwrap(await partner.request("remote:invoke", { channel, args })) as IpcData<C>;
  return { ...hosting, partner, forward };
}

export async function startHost(options?: LibraryOptions): Promise<Host> {
  const userData = tempDir();
  await installTinyModel(userData);
  const host = await startApp({ userData });
  const library = await makeLibrary(host, options);
  return { host, library, address: await serve(host) };
}

/** Turns server mode on, or moves the service to another port. */
export async function serve(app: TestApp): Promise<RemoteConnectParams> {
  await app.request("settings:set", { serverModeEnabled: true, serverModePort: await freePort() });
  const { port, token, error } = await app.request("server:status");
  // The settings take no port 0, and another test may have been given this one in between.
  if (error?.includes("端口已被占用")) return serve(app);
  if (!token || error) throw new Error(`The host did not start: ${error}`);
  return { baseUrl: `http://127.0.0.1:${port}`, token };
}

async function freePort(): Promise<number> {
  const server = createServer().listen(0, "0.0.0.0");
  await once(server, "listening");
  const { port } = server.address() as AddressInfo;
  await once(server.close(), "close");
  return port;
}
