// Writes the theme's download module from the application's version.

import { readFileSync, writeFileSync } from "node:fs";
import { listDownloads } from "./downloads.mjs";

const { version } = JSON.parse(readFileSync(new URL("../../package.json", import.meta.url), "utf8"));
// Stops before anything is written, so an earlier downloads.ts stays as it was. An empty version
// counts as missing too.
if (!version) throw new Error("The application's package.json has no version");

const downloads = listDownloads(version, new Date());
// The module's type import disappears on compilation, so the theme receives the plain data without
// this script's code.
writeFileSync(
  new URL("../.vitepress/theme/downloads.ts", import.meta.url),
  `// Written by scripts/generate-downloads.mjs before every build.
import type { listDownloads } from "../../scripts/downloads.mjs";

export const downloads: ReturnType<typeof listDownloads> = ${JSON.stringify(downloads, null, 2)};
`,
);
// Prints false for 0.5.0 and true for 0.5.1.
console.log(`downloads generated for v${version} (dual architecture: ${downloads.mac.dmgArm64 !== null})`);
