import { useLibraryRoot } from "@kit/db";
import { request } from "@kit/shell";
import { occupyLane, taskEnd } from "@kit/tasks";
import { expect, it } from "vitest";
import { registerInventoryIpc } from "./ipc";

it("keeps the report, and applies no resolution while a task executes", async () => {
  useLibraryRoot();
  registerInventoryIpc();
  const resolutions = { removeMissing: [], registerUnregistered: [], updateMoved: [] };
  const { result } = await taskEnd((await request("sync:full-scan")).taskId);
  expect(await request("sync:last-report")).toEqual(result);

  const release = await occupyLane();
  await expect(request("sync:apply", resolutions)).rejects.toMatchObject({ code: "E_TASK_RUNNING" });
  await release();

  expect(await request("sync:apply", resolutions)).toMatchObject({ removed: 0, failed: [] });
});
