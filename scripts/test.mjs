// Everything that guards the project. With --quick: what needs neither a build nor a browser.
// With other arguments, only the tests that they select: npm test -- src/main/modules/labels

import { exitOnFailure, fromRoot, runNode, runNpm } from "./lib/project.mjs";
import { installPackages, setUp } from "./lib/setup.mjs";

const isQuick = process.argv.includes("--quick");
const selection = process.argv.slice(2).filter((argument) => argument !== "--quick");
const tsc = fromRoot("node_modules/typescript/bin/tsc");
const biome = fromRoot("node_modules/@biomejs/biome/bin/biome");
const vitest = fromRoot("node_modules/vitest/vitest.mjs");

const STEPS = {
  "Types of the main process": [tsc, "-p", "."],
  "Types of the pages": [tsc, "-p", "src/renderer"],
  "Types of the tests": [tsc, "-p", "test"],
  "Lint and format": [biome, "check", "--error-on-warnings"],
  "Database access": [fromRoot("scripts/check-db-access.mjs")],
  "Line breaks in Chinese text": [fromRoot("scripts/check-jsx-text.mjs")],
  Tests: [vitest, "run", ...(isQuick ? ["--project=unit", "--project=pages"] : [])],
};

await setUp({ browser: !isQuick });
if (selection.length > 0) process.exit(await runNode([...STEPS.Tests, ...selection]));

for (const [name, args] of Object.entries(STEPS)) {
  console.log(`\n▸ ${name}`);
  exitOnFailure(await runNode(args));
}

if (!isQuick) {
  console.log("\n▸ Web site");
  await installPackages("web");
  exitOnFailure(await runNpm("web", ["test"]));
}
