// Installs what is missing, builds what has changed, and starts the application.

import { readdirSync, statSync } from "node:fs";
import { fromRoot, runNode } from "./lib/project.mjs";
import { setUp, whenChanged } from "./lib/setup.mjs";

const BUILD_INPUTS = ["package.json", "package-lock.json", "vite.config.js", "scripts/lib/build.mjs"];

await setUp();
await whenChanged(fromRoot("dist", ".built"), describeSources(), async () => {
  console.log("Building…");
  // Loading the bundler takes longer than all the rest of a start.
  const { buildApplication } = await import("./lib/build.mjs");
  await buildApplication(fromRoot("dist"));
});
process.exit(await runNode(["--enable-source-maps", fromRoot("dist", "main", "index.js")]));

function describeSources() {
  const sources = readdirSync(fromRoot("src"), { recursive: true }).map((path) => `src/${path}`);
  return [...BUILD_INPUTS, ...sources.sort()]
    .map((path) => {
      const { size, mtimeMs } = statSync(fromRoot(path));
      return `${path} ${size} ${mtimeMs}`;
    })
    .join("\n");
}
