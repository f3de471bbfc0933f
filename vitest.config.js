import { defineConfig } from "vitest/config";
import { common } from "./vite.config.js";

// A time that is taken for local and is UTC, or the other way round, shows only where the two differ.
process.env.TZ = "Asia/Shanghai";

/**
 * @param {string} name
 * @param {import("vitest/node").ProjectConfig} test
 */
const project = (name, test) => ({
  ...common,
  test: {
    name,
    testTimeout: 60_000,
    hookTimeout: 60_000,
    ...test,
  },
});

const withBuiltApp = { globalSetup: "test/kit/build-folder.mjs", setupFiles: "test/kit/setup-cleanup.ts" };

export default defineConfig({
  test: {
    silent: "passed-only",
    projects: [
      project("unit", {
        include: ["{src,scripts}/**/*.test.{ts,mjs}"],
        exclude: ["src/renderer/**"],
        setupFiles: "test/kit/setup.ts",
      }),
      project("pages", { include: ["src/renderer/**/*.test.{ts,tsx}"], environment: "happy-dom" }),
      project("app", { include: ["test/app/**/*.test.ts"], ...withBuiltApp }),
      project("e2e", {
        include: ["test/e2e/**/*.test.ts"],
        expect: { poll: { timeout: 20_000 } },
        ...withBuiltApp,
      }),
    ],
  },
});
