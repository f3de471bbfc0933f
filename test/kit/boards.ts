import type { BoardItem } from "@shared/types";
import { expect } from "vitest";

/** A board whose proxy of 1000 × 1000 pixels lies unscaled in the middle of the frame. */
export function testBoard(fields: Partial<BoardItem> = {}): BoardItem {
  const { id = "a" } = fields;
  return {
    id,
    name: `${id}.png`,
    srcPath: `/stage/${id}.png`,
    proxyPath: `/proxies/${id}.png`,
    proxyWidth: 1000,
    proxyHeight: 1000,
    offsetX: 0,
    offsetY: 0,
    scaleX: 1,
    scaleY: 1,
    rotation: 0,
    flipX: false,
    flipY: false,
    ...fields,
  };
}

/** For `toMatchObject`: the numbers may differ by what floating point loses. */
export function roughly(fields: object): object {
  return Object.fromEntries(
    Object.entries(fields).map(([key, value]) => [
      key,
      typeof value === "number" ? expect.closeTo(value, 3) : value,
    ]),
  );
}
