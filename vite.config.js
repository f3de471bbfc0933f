import { fileURLToPath } from "node:url";
import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";
import manifest from "./package.json" with { type: "json" };
import tsconfig from "./tsconfig.base.json" with { type: "json" };

/** @param {string} path */
const fromRoot = (path) => fileURLToPath(new URL(path, import.meta.url));

/** What the pages, the main process and the tests have in common. */
export const common = {
  define: { __APP_VERSION__: JSON.stringify(manifest.version) },
  resolve: {
    alias: Object.entries(tsconfig.compilerOptions.paths).map(([name, [folder = ""]]) => ({
      find: name.replace("/*", ""),
      replacement: fromRoot(folder.replace("/*", "")),
    })),
  },
};

/**
 * The development server starts the page with an inline script, which the page's policy forbids.
 * @type {import("vite").Plugin}
 */
const withoutContentSecurityPolicy = {
  name: "without-content-security-policy",
  apply: "serve",
  transformIndexHtml: (html) => html.replace(/<meta\s+http-equiv="Content-Security-Policy"[^>]*>/, ""),
};

/** The pages. `scripts/lib/build.mjs` describes the bundles of the main process and the bridge. */
export default defineConfig({
  ...common,
  root: fromRoot("src/renderer"),
  plugins: [react(), tailwindcss(), withoutContentSecurityPolicy],
  build: {
    target: "es2023",
    emptyOutDir: true,
    modulePreload: { polyfill: false },
    license: { fileName: "licenses.md" },
  },
});
