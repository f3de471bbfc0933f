// Fails when a file outside the data-access layer takes the database connection. Run from the project folder.

import { readdirSync, readFileSync } from "node:fs";
import { join, sep } from "node:path";

const MAIN_SOURCES = "src/main";

const DATA_ACCESS_ALLOW = [
  /\/services\/db\//,
  /\/modules\/[^/]+\/repository\.ts$/,
  /\/modules\/.+\/[^/]+-(repo|store)\.ts$/,
  /\/services\/[^/]+\/store\.ts$/,
  /\/services\/(settings|ingest|vector)\//,
];

/** Member access, index access and destructuring. An alias of `dbService` is not followed. */
const CONNECTION_PATTERNS = [
  /\bdbService\s*\.\s*connection\b/,
  /\bdbService\s*\[\s*["']connection["']\s*\]/,
  /\{[^{}]*\bconnection\b[^{}]*\}\s*=[^;\n]*\bdbService\b/,
];

const offenders = listSources(MAIN_SOURCES).filter((path) => !isDataAccess(path) && takesConnection(path));

if (offenders.length > 0) {
  console.error("✗ 以下文件直连 dbService.connection（数据访问必须收口到仓储层）：");
  for (const path of offenders) console.error(`   ${path}`);
  process.exitCode = 1;
} else {
  console.log("✓ 仓储归一检查通过：业务代码无 dbService.connection 直连");
}

/**
 * Tests are left out: they look into the database to see what the code has done.
 * @param {string} folder
 */
function listSources(folder) {
  return readdirSync(folder, { recursive: true, encoding: "utf8" })
    .filter((name) => /\.[cm]?[jt]s$/.test(name) && !name.endsWith(".test.ts"))
    .map((name) => join(folder, name).replaceAll(sep, "/"));
}

/** @param {string} path */
function isDataAccess(path) {
  return DATA_ACCESS_ALLOW.some((place) => place.test(path));
}

/** @param {string} path */
function takesConnection(path) {
  const source = readFileSync(path, "utf8");
  return CONNECTION_PATTERNS.some((pattern) => pattern.test(source));
}
