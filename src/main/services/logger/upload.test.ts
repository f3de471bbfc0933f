/*
 * Takes the upload hook through one scenario whose steps build on each other: the log must not
 * exist yet for E_NO_LOGS, and must outlast the failed upload.
 */
import { logText } from "@kit/log";
import { expect, it } from "vitest";
import { listUploadProviders, logWarn, registerLogUploader, uploadToCloud } from "./index";

it("empties the log only after a provider has taken it", async () => {
  registerLogUploader({ providerId: "down", upload: () => Promise.reject(new Error("offline")) });
  registerLogUploader({ providerId: "echo", upload: async (content) => content });
  expect(listUploadProviders()).toEqual(["down", "echo"]);
  await expect(uploadToCloud("other")).rejects.toMatchObject({ code: "E_NO_UPLOADER" });
  await expect(uploadToCloud("echo")).rejects.toMatchObject({ code: "E_NO_LOGS" });

  logWarn("MAIN", "警告");
  await expect(uploadToCloud("down")).rejects.toThrow("offline");

  // The receipt is the echoed content, so the warning in it shows that the failure before left the
  // log alone.
  expect(await uploadToCloud("echo")).toContain("警告");
  expect(logText()).toBe("");
});
