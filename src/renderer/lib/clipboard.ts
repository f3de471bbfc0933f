import { toastError, toastSuccess } from "@renderer/stores/toast-store";

/** Says in a toast how it went. */
export function copyText(text: string, done = "已复制", failed = "复制失败"): Promise<void> {
  return navigator.clipboard.writeText(text).then(
    () => toastSuccess(done),
    () => toastError(failed),
  );
}
