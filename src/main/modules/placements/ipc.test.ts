/*
 * Sends both placement requests through the test shell while another task occupies the lane, and
 * once more after that task has ended.
 */
import { openTestDb } from "@kit/db";
import { testShell } from "@kit/shell";
import { occupyLane } from "@kit/tasks";
import { expect, it } from "vitest";
import { registerPlacementsIpc } from "./ipc";

it("checks while a task runs, and reuses only after it", async () => {
  openTestDb({
    groups: [1, 2].map((id) => ({ id, store_id: id })),
    images: [{ id: 1 }],
    placements: [{ image_id: 1 }],
  });
  registerPlacementsIpc();
  const request = { imageIds: [1], storeId: 2, categoryId: 2, groupId: 2 };
  const precheck = () => testShell().invoke("placements:precheck", request);
  const reuse = () => testShell().invoke("placements:reuse", request);

  const endTask = await occupyLane();
  expect(await precheck()).toMatchObject({ data: { allowedCount: 1 } });
  expect(await reuse()).toMatchObject({ error: { code: "E_TASK_RUNNING" } });

  await endTask();
  expect(await reuse()).toEqual({ ok: true, data: { created: 1, skipped: 0, codes: ["B_T_000001"] } });
  // The reuse has just put image 1 into store 2, so the same request that was allowed above now
  // meets that placement and is blocked.
  expect(await precheck()).toMatchObject({ data: { blockedCount: 1 } });
});
