import { fileURLToPath } from "node:url";
import { createBrowserShell } from "@shell/browser";
import { runApplication } from "./application";

// This file runs as `main/index.js` of a build folder.
await runApplication(createBrowserShell(fileURLToPath(new URL("..", import.meta.url))));
