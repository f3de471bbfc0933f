/*
 * Checks the marks by which computers notice each other in one library folder: that a silent drive
 * blocks neither opening nor closing, that a computer recognises its own mark, and that a foreign
 * mark counts once it changes.
 */
import { access } from "node:fs/promises";
import { hostname } from "node:os";
import { afterTest } from "@kit/cleanup";
import { useLibraryRoot } from "@kit/db";
import { gate } from "@kit/tasks";
import { writeTree } from "@kit/tree";
import { connectionState } from "@main/services/connection-state";
import { expect, it, vi } from "vitest";
import { closeLibrary, openLibrary, otherComputersIn } from "./other-computers";

vi.mock("node:os", { spy: true });
vi.mock("node:fs/promises", { spy: true });

it("keeps nobody waiting for a network drive that does not answer", async () => {
  useLibraryRoot();
  // Only `setTimeout` is faked, so that the waiting can be cut short.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  afterTest(() => void vi.useRealTimers());
  const answer = gate();
  vi.mocked(access).mockImplementationOnce(() => answer.opened);

  const opening = openLibrary();
  await vi.advanceTimersByTimeAsync(10_000);
  await opening;
  const closing = closeLibrary();
  await vi.advanceTimersByTimeAsync(10_000);
  await closing;

  answer.open();
});

it("knows its own mark when a Mac has got another name from its network", async () => {
  useLibraryRoot();
  afterTest(closeLibrary);
  await openLibrary();
  // The name was read when the module loaded, so the mark's path stays the same.
  vi.mocked(hostname).mockReturnValue("another.lan");

  await openLibrary();

  expect(connectionState.libraryOpenOn).toBeNull();
});

it("notices a computer whose clock is wrong once it has renewed its mark", async () => {
  const root = useLibraryRoot();
  const write = (text: string) => writeTree(root, { ".gravomi-library/open-0123456789ab.json": text });
  const mark = (time: number) => write(JSON.stringify({ computer: "店长", time }));

  // It may also be what a crash left an hour ago.
  mark(Date.now() - 3_600_000);
  // A first sighting has no earlier time to differ from, and an unchanged second one proves
  // nothing either.
  expect([await otherComputersIn(root), await otherComputersIn(root)]).toEqual([[], []]);

  // As when a virus scanner holds it.
  write("");
  // Without a time the last sighting is kept, for the next mark to be compared with.
  expect(await otherComputersIn(root)).toEqual([]);

  // Still 59 minutes off, far beyond the three allowed: the change alone makes it count.
  mark(Date.now() - 3_540_000);
  expect([await otherComputersIn(root), await otherComputersIn(root)]).toEqual([["店长"], ["店长"]]);
});
