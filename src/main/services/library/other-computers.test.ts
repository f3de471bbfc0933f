import { useLibraryRoot } from "@kit/db";
import { writeTree } from "@kit/tree";
import { expect, it } from "vitest";
import { otherComputersIn } from "./other-computers";

it("notices a computer whose clock is wrong once it has renewed its mark", async () => {
  const root = useLibraryRoot();
  const mark = (time: number) =>
    writeTree(root, {
      ".gravomi-library/open-0123456789ab.json": JSON.stringify({ computer: "店长", time }),
    });

  // It may also be what a crash left an hour ago.
  mark(Date.now() - 3_600_000);
  expect([await otherComputersIn(root), await otherComputersIn(root)]).toEqual([[], []]);

  mark(Date.now() - 3_540_000);
  expect([await otherComputersIn(root), await otherComputersIn(root)]).toEqual([["店长"], ["店长"]]);
});
