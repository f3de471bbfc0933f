// Replaces fixed colour classes in the pages, which the style sheet does not define, by the colours' meanings.
// Run from the project folder: migrate-semantic-colors [--dry]

import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join, sep } from "node:path";

const PAGE_SOURCES = "src/renderer";

const FAMILIES = {
  danger: "red",
  success: "green|emerald",
  warning: "amber|yellow",
  ai: "teal",
  reuse: "violet",
};

/**
 * A rule works on what the rules before it have left, so the particular ones come first.
 * @type {[pattern: string, replacement: string][]}
 */
const RULES = [
  ["hover:border-teal-\\d+(/\\d+)?", "hover:border-accent"],
  ["bg-teal-9\\d\\d/\\d+", "bg-accent-soft"],
  ["hover:bg-blue-500(?!/)", "hover:bg-accent-hover"],
  ["bg-blue-\\d+/\\d+", "bg-accent-soft"],
  ["hover:text-blue-[12]00", "hover:text-white"],
  ["(bg|text|border|ring)-blue-\\d+", "$1-accent"],
  ...Object.entries(FAMILIES).flatMap(([token, colors]) => familyRules(token, `(?:${colors})`)),
];

const FIXED_BACKGROUND = new RegExp(`bg-(blue|${Object.values(FAMILIES).join("|")})-\\d+`, "g");

const isDry = process.argv.includes("--dry");
let changedFiles = 0;
for (const file of listSources()) {
  const before = readFileSync(file, "utf8");
  const after = RULES.reduce(
    (text, [pattern, to]) => text.replace(new RegExp(`\\b${pattern}`, "g"), to),
    before,
  );
  if (after === before) continue;

  console.log(`  ${file}  (原硬编码色类 ${before.match(FIXED_BACKGROUND)?.length ?? 0} 处)`);
  if (!isDry) writeFileSync(file, after);
  changedFiles++;
}
console.log(isDry ? `\n[dry] 共 ${changedFiles} 个文件待改` : `\n完成：${changedFiles} 个文件已更新`);

/**
 * A solid button with its hover shade, a dark tint, and any other use with the opacity that it has.
 * @param {string} token
 * @param {string} color
 * @returns {[string, string][]}
 */
function familyRules(token, color) {
  return [
    [`bg-${color}-[5-7]00 hover:bg-${color}-[4-7]00(?!/)`, `bg-${token} hover:opacity-90`],
    [`bg-${color}-9\\d\\d(/\\d+)?`, `bg-${token}/10`],
    [`(bg|text|border|ring)-${color}-\\d+`, `$1-${token}`],
  ];
}

function listSources() {
  return readdirSync(PAGE_SOURCES, { recursive: true, encoding: "utf8" })
    .map((name) => join(PAGE_SOURCES, name).replaceAll(sep, "/"))
    .filter((path) => /\.tsx?$/.test(path) && !path.endsWith("/components/icons.tsx"));
}
