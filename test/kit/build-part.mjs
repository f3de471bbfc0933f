// Builds one part for `built`: node test/kit/build-part.mjs PART BUILD_DIR

import { join } from "node:path";
import { buildBridge, buildMain, buildPages } from "../../scripts/lib/build.mjs";

const [part = "", buildDir = ""] = process.argv.slice(2);

// `startApp` forks the `test-app` entry, which is built beside the real one.
if (part === "main") {
  await buildMain(buildDir, { index: "src/main/index.ts", "test-app": "test/kit/app-main.ts" });
  await buildBridge(buildDir);
} else {
  // Other parts get a subfolder of their own name.
  await buildPages(join(buildDir, part), part === "pages" ? "production" : "development");
}
