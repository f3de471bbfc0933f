import type { DedupeResultV2, DuplicateGroup, DuplicateType } from "@shared/types";

/** Its id is the first name; an item's id is its name, and its file that name with ".png". The first is recommended. */
export function testGroup(type: DuplicateType, ...names: [string, ...string[]]): DuplicateGroup {
  const [first] = names;
  return {
    id: first,
    type,
    status: "PENDING",
    items: names.map((id) => ({
      id,
      filename: `${id}.png`,
      path: `/stage/${id}.png`,
      width: 100,
      height: 100,
      fileSize: 1000,
      decision: "PENDING",
    })),
    ...(type !== "GALLERY_CONFLICT" && { recommendation: { keepItemId: first, reason: [], confidence: 0 } }),
  };
}

export function testDedupeResult(result: Partial<DedupeResultV2> = {}): DedupeResultV2 {
  return {
    mode: "self",
    total: 0,
    groups: [],
    available: [],
    failed: [],
    scannedAt: "2026-01-01T00:00:00.000Z",
    stages: [],
    autoProcessed: 0,
    needsReview: 0,
    blocked: [],
    review: [],
    selfDup: [],
    ...result,
  };
}
