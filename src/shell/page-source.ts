import { readFile } from "node:fs/promises";
import { extname, join } from "node:path";

/** Where the files of the pages come from. */
export type PageSource = (url: URL, accept?: string) => Promise<Response>;

const CONTENT_TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".webp": "image/webp",
  ".woff2": "font/woff2",
};

export function builtPages(folder: string): PageSource {
  return async ({ pathname }) => {
    // Parsing the address has resolved every "..", and nothing is decoded here, so the path stays inside.
    const path = join(folder, pathname === "/" ? "index.html" : pathname);
    try {
      const type = CONTENT_TYPES[extname(path)] ?? "application/octet-stream";
      return new Response(await readFile(path), {
        headers: { "content-type": type, "cache-control": "no-cache" },
      });
    } catch {
      return new Response("Not Found", { status: 404 });
    }
  };
}

export function developmentPages(serverUrl: string): PageSource {
  return ({ pathname, search }, accept = "*/*") =>
    fetch(new URL(pathname + search, serverUrl), { headers: { accept } });
}
