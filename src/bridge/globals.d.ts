import type { RendererApi } from "@shared/api";

declare global {
  interface Window {
    readonly api: RendererApi;
    /** What stands before a file's encoded path in its address, where that is not "gravomi-file://". */
    readonly gravomiFileBase?: string;
  }

  /** The version of the package manifest, fixed when the pages are built. */
  const __APP_VERSION__: string;
}
