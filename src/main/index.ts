import { fileURLToPath } from "node:url";
import { errorMessage } from "@shared/errors";
import { createBrowserShell } from "@shell/browser";

// This file runs as `main/index.js` of a build folder.
const shell = createBrowserShell(fileURLToPath(new URL("..", import.meta.url)));

// A native package that cannot be loaded would otherwise end the process before there is a log, and an
// installed program has no console that could show why.
const { runApplication } = await import("./application").catch(async (error) => {
  await shell.dialogs.showError("启动失败", errorMessage(error));
  process.exit(1);
});
await runApplication(shell);
