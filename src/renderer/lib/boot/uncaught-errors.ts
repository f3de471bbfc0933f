/*
 * Sends errors that nothing caught to the console, the client log and a toast. Window listeners
 * feed it, and other code can call the two report functions directly; they differ only in wording.
 */
import { toastError } from "@renderer/stores/toast-store";
import { errorMessage } from "@shared/errors";

export function captureUncaughtErrors(): void {
  window.addEventListener("error", (event) => {
    // No failure: the browser only says that it reports a grid's new size one frame later.
    if (!event.error && event.message.startsWith("ResizeObserver loop")) return;
    // `event.error` can be null, and then the message is all there is.
    reportUncaughtError(event.error ?? event.message);
  });
  window.addEventListener("unhandledrejection", (event) => reportRejection(event.reason));
}

export function reportUncaughtError(error: unknown): void {
  console.error("[renderer] 未捕获异常:", error);
  report(`渲染异常：${errorMessage(error)}`, error);
}

export function reportRejection(reason: unknown): void {
  console.error("[renderer] 未处理的 Promise 拒绝:", reason);
  report(`未处理的异常：${errorMessage(reason)}`, reason);
}

function report(message: string, cause: unknown): void {
  // Without the bridge this is skipped and the toast still appears.
  window.api?.logClientError(message, cause instanceof Error ? cause.stack : undefined);
  toastError(message);
}
