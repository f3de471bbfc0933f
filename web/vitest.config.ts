/*
 * Inline PostCSS options keep Vite from searching for a PostCSS config file.
 */
import { defineConfig } from "vitest/config";

export default defineConfig({
  css: { postcss: { plugins: [] } },
  test: {
    testTimeout: 60_000,
    hookTimeout: 60_000,
    unstubGlobals: true,
    expect: { poll: { timeout: 20_000 } },
  },
});
