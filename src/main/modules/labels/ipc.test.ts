/*
 * Drives the label channels through the test shell against a real test database. The cases cover
 * three rules: writes are refused while a task executes but reads are answered, a removal is
 * remembered only with negative feedback, and a threshold is brought into range before it is saved
 * and returned.
 */
import { openTestDb, rowsOf } from "@kit/db";
import { request, testShell } from "@kit/shell";
import { occupyLane } from "@kit/tasks";
import { beforeEach, expect, it } from "vitest";
import { registerLabelIpc } from "./ipc";

beforeEach(registerLabelIpc);

it("refuses every write while a task executes, and still answers questions", async () => {
  openTestDb();
  const shell = testShell();
  await occupyLane();

  const writes = await Promise.all([
    shell.invoke("labels:create", { name: "狗" }),
    shell.invoke("labels:update", { id: 1, name: "猫" }),
    shell.invoke("labels:delete", { id: 1 }),
    shell.invoke("labels:merge", { fromId: 1, toId: 2 }),
    shell.invoke("labels:set-images", { ids: [], labelIds: [] }),
    shell.invoke("labels:remove-images", { ids: [], labelIds: [] }),
    shell.invoke("labels:ai-clear"),
    shell.invoke("labels:set-settings", { threshold: 0.7 }),
  ]);

  // The refusal comes back as a reply with an error code and not as a rejected promise, so
  // Promise.all above collects all the replies.
  for (const reply of writes) expect(reply).toMatchObject({ error: { code: "E_TASK_RUNNING" } });
  // Still empty, so the refused create has left no label behind.
  expect(await request("labels:list")).toEqual([]);
  expect(await request("labels:ai-suggest", { imageId: 1 })).toEqual([]);
  expect(await request("labels:get-settings")).toEqual({ threshold: 0.5 });
});

it("remembers a removed AI label only when the user says that it was wrong", async () => {
  const db = openTestDb({ images: [{ id: 1 }, { id: 2 }], labels: [{ id: 7 }] });
  await request("labels:set-images", { ids: [1, 2], labelIds: [7], source: "ai", confidence: 0.8 });

  await request("labels:remove-images", { ids: [1], labelIds: [7] });
  await request("labels:remove-images", { ids: [2], labelIds: [7], feedback: "negative" });

  // Both images lost the label, but image 1 was removed without feedback and leaves no example.
  expect(rowsOf(db, "label_negative_examples")).toMatchObject([{ image_id: 2, label_id: 7 }]);
});

// A given number is clamped to 0 to 1, so 1.5 becomes 1 and -0.2 becomes 0. A given 0 counts as a
// choice, while undefined keeps the stored 0.7. A stored value that is not finite gives way to
// 0.5.
it.each([
  { stored: "0.7", given: 1.5, threshold: 1 },
  { stored: "0.7", given: -0.2, threshold: 0 },
  { stored: "0.7", given: 0, threshold: 0 },
  { stored: "0.7", given: undefined, threshold: 0.7 },
  { stored: "", given: undefined, threshold: 0.5 },
  { stored: "Infinity", given: undefined, threshold: 0.5 },
])("saves the threshold $given over $stored as $threshold", async ({ stored, given, threshold }) => {
  openTestDb({ settings: [{ key: "label_ai_threshold", value: stored }] });

  expect(await request("labels:set-settings", { threshold: given })).toEqual({ threshold });
  expect(await request("labels:get-settings")).toEqual({ threshold });
});
