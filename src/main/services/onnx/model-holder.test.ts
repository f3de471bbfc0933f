/*
 * Checks how a holder swaps models while calls are running, with numbered fake providers whose ids
 * show which model served a call. Gates keep calls open across a reload.
 */
import { gate } from "@kit/tasks";
import { expect, it } from "vitest";
import { ModelHolder } from "./model-holder";

it("releases a replaced model when its last call has ended, and gives new calls the new one", async () => {
  const released: number[] = [];
  let loads = 0;
  const holder = new ModelHolder(async () => {
    const id = ++loads;
    return { provider: { id, dispose: async () => void released.push(id) }, capability: `model ${id}` };
  }, "not loaded");
  const call = (until?: Promise<void>) => holder.use(async ({ id }) => until?.then(() => id) ?? id, String);
  await expect(call()).rejects.toThrow("not loaded");
  await holder.reload();
  const [first, second] = [gate(), gate()];
  const running = [call(first.opened), call(second.opened)];

  const reloaded = holder.reload();
  // The reload is not awaited: this call queues behind it in `inTurn`, so it gets model 2 while
  // two calls still hold model 1.
  expect(await call()).toBe(2);
  expect(await reloaded).toBe("model 2");
  first.open();
  await running[0];
  // One of two calls has ended, so the count is 1 and model 1 must stay.
  expect(released).toEqual([]);
  second.open();
  expect(await Promise.all(running)).toEqual([1, 1]);
  expect(released).toEqual([1]);

  await holder.dispose();
  expect(released).toEqual([1, 2]);
});

it("does a whole batch with the model that it began with", async () => {
  let loads = 0;
  const holder = new ModelHolder(async () => {
    const id = ++loads;
    return { provider: { id, dispose: async () => {} }, capability: `model ${id}` };
  }, "not loaded");
  const ask = async () => [await holder.use(async ({ id }) => id, String), holder.getCapability()];
  await holder.reload();

  // The reload inside the batch replaces the held model, but both asks read model 1 from the
  // batch's async context.
  const batch = await holder.keepModel(async () => [await ask(), await holder.reload(), await ask()]);

  expect(batch).toEqual([[1, "model 1"], "model 2", [1, "model 1"]]);
  expect(await ask()).toEqual([2, "model 2"]);
});
