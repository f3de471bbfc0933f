// Runs a TypeScript file with the project's aliases and the test kit: node scripts/run.mjs FILE [ARGS]

import { setUp } from "./lib/setup.mjs";

const [file, ...args] = process.argv.slice(2);
if (!file) throw new Error("Usage: node scripts/run.mjs FILE [ARGS]");

await setUp();
const { runScript } = await import("./lib/run-script.mjs");
process.exit(await runScript(file, args));
