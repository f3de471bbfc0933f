import { errorMessage } from "@shared/errors";
import { type DesktopShell, installShell, shell } from "@shell/index";
import { bootstrap, shutdown } from "./container";
import { registerFileProtocol } from "./file-protocol";
import { describeError, initGlobalErrorCapture, logError, logWarn } from "./services/logger";
import { scheduleAutoCheck } from "./services/updater";

const WINDOW_OPTIONS = { size: { width: 1280, height: 800 }, minSize: { width: 1024, height: 640 } };

let isQuitting = false;

/** The life of the process from its launch on. Completes when the window is open or the start is given up. */
export async function runApplication(desktopShell: DesktopShell): Promise<void> {
  installShell(desktopShell);
  initGlobalErrorCapture();
  const { lifecycle } = shell;

  try {
    if (!(await lifecycle.requestSingleInstanceLock())) return lifecycle.requestQuit();
    lifecycle.onSecondStart(() => void shell.windows.all()[0]?.focus());
    await lifecycle.whenReady();

    registerFileProtocol();
    const started = bootstrap();
    quitInOrder(started);
    await started;
    if (isQuitting) return;
    await shell.windows.open(WINDOW_OPTIONS);
    scheduleAutoCheck();
  } catch (error) {
    const { message, stack } = describeError(error);
    logError("MAIN", `[main] 启动失败: ${message}`, stack);
    await shell.dialogs.showError("启动失败", message);
    lifecycle.requestQuit();
  }
}

function quitInOrder(started: Promise<void>): void {
  const { lifecycle } = shell;
  // On macOS too: this process has no Dock icon, and ⌘Q reaches only the browser, so nothing else could end it.
  lifecycle.onAllWindowsClosed(() => lifecycle.requestQuit());

  lifecycle.onQuitRequest(async (request) => {
    // Every request is held, not only the first: a second one would end the process in mid-write.
    request.hold();
    if (isQuitting) return;
    isQuitting = true;
    for (const window of shell.windows.all()) window.showClosing("正在保存并退出，请稍候…");

    // Start-up steps that are still running would go on to use what the shutdown releases.
    await Promise.allSettled([started]);
    await shutdown().catch((error) => logWarn("MAIN", `[main] 退出清理异常: ${errorMessage(error)}`));
    lifecycle.exit(0);
  });
}
