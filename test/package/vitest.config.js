import { defineConfig } from "vitest/config";
import { common } from "../../vite.config.js";

/** Apart from the other tests, because these take minutes and need the packaging tools. */
export default defineConfig({
  ...common,
  test: {
    include: ["test/package/*.test.ts"],
    setupFiles: "test/kit/setup-cleanup.ts",
    silent: "passed-only",
    testTimeout: 180_000,
    hookTimeout: 1_200_000,
  },
});
