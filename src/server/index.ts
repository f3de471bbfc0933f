export { isOwnAddress } from "./addresses";
export { buildServerApp } from "./app";
export type { InvokeHandler, InvokeHandlers, ServerAppDeps } from "./deps";
export { LanServerHost } from "./host";
