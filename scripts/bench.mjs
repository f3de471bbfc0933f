// Prints the figures of every bench, or of those whose names are given: npm run bench -- vectors

import { readdirSync } from "node:fs";
import { exitOnFailure, fromRoot } from "./lib/project.mjs";
import { setUp } from "./lib/setup.mjs";

await setUp();
const { runScript } = await import("./lib/run-script.mjs");

const named = process.argv.slice(2).map((name) => `${name}.bench.ts`);
const all = readdirSync(fromRoot("bench")).filter((file) => file.endsWith(".bench.ts"));
for (const file of named.length > 0 ? named : all) exitOnFailure(await runScript(fromRoot("bench", file)));
