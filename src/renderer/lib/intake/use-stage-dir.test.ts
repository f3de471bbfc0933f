import { installFakeApi } from "@kit/fake-api";
import { act, renderHook } from "@testing-library/react";
import { expect, it } from "vitest";
import { useStageDir } from "./use-stage-dir";

it("deletes a folder that is given up, but none that is kept or only forgotten", async () => {
  const api = installFakeApi({ "import:cleanup-stage": () => Promise.reject(new Error("in use")) });
  const { result } = renderHook(useStageDir);
  const { releaseStageDir, invalidateStageDir } = result.current;

  await act(async () => {
    releaseStageDir();
    releaseStageDir("/replaced");
    releaseStageDir("/forgotten");
    releaseStageDir("/forgotten");
    invalidateStageDir();
    releaseStageDir();
    releaseStageDir("/kept");
  });

  expect(api.sent("import:cleanup-stage")).toEqual([{ dir: "/replaced" }]);
  expect(result.current.stageDir).toBe("/kept");
});
