import type { LabelWithCount } from "@shared/types";

/** A label as it is listed right after its creation, but for the given fields. */
export function testLabel(fields: Partial<LabelWithCount>): LabelWithCount {
  return {
    id: 1,
    name: "标签",
    color: null,
    aiEnabled: true,
    textPrompt: null,
    createdAt: "2025-01-01 00:00:00",
    imageCount: 0,
    manualImageCount: 0,
    aiImageCount: 0,
    ...fields,
  };
}
