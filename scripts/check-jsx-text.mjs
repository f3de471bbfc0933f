// JSX turns a line break inside a text into a space, which is a fault between Chinese characters.

import { readdirSync, readFileSync } from "node:fs";
import { fromRoot } from "./lib/project.mjs";

const CHINESE = "[\\p{Script=Han}，。；：！？、「」（）]";
const BROKEN_TEXT = new RegExp(`${CHINESE}\\n\\s*${CHINESE}.{0,12}`, "gu");

const faults = readdirSync(fromRoot("src/renderer"), { recursive: true, encoding: "utf8" })
  .filter((name) => name.endsWith(".tsx") && !name.endsWith(".test.tsx"))
  .flatMap((name) =>
    Array.from(
      readFileSync(fromRoot("src/renderer", name), "utf8").matchAll(BROKEN_TEXT),
      ([text]) => `   ${name}: ${text.replace(/\s+/, "⏎")}`,
    ),
  );

if (faults.length > 0) {
  console.error('✗ These line breaks show as spaces. Write each line of a long text as {"…"}:');
  console.error(faults.join("\n"));
  process.exitCode = 1;
} else {
  console.log("✓ No stray spaces");
}
