import { encodeSnapshot } from "@main/server-host/encode-snapshot";
import { buildServerApp, LanServerHost, type ServerAppDeps } from "@server/index";
import type { FastifyInstance } from "fastify";
import { afterTest } from "./cleanup";

/**
 * For unit tests: the real HTTP service on loopback, over an empty library unless `given` says otherwise.
 * A test may change the members of `deps` later on; `alter` can add hooks before the service listens.
 */
export async function serveStandIn(
  given: Partial<ServerAppDeps> = {},
  alter?: (app: FastifyInstance) => void,
) {
  const deps: ServerAppDeps = {
    appVersion: "9.9.9",
    getToken: () => "secret",
    getLibraryRoot: () => "/host/library",
    resolveLibraryFile: () => null,
    invokeHandlers: {},
    writeStageFile: async (stageDir, name, { length }) => ({
      path: `${stageDir}/${name}`,
      sizeBytes: length,
    }),
    listStageFiles: async () => [],
    exportDbSnapshot: () => encodeSnapshot({}),
    getDataGeneration: () => 0,
    exportVectorPage: () => ({ items: [], total: 0 }),
    ...given,
  };
  const app = await buildServerApp(deps);
  alter?.(app);
  const host = new LanServerHost(() => {});
  await host.start(app, { port: 0 });
  afterTest(() => host.stop());
  return {
    deps,
    address: { baseUrl: `http://127.0.0.1:${host.port}`, token: "secret" },
    stop: () => host.stop(),
  };
}
