/*
 * Fixes which export group an image falls into. In these cases a verdict of the user's outweighs
 * the conclusion, and without one the conclusion decides.
 */
import type { InfringementSignal } from "@shared/types";
import { expect, it } from "vitest";
import { classifyExportGroup } from "./export-group";

/**
 * The label equals `CLOUD_FAILURE_LABEL`. For an unreviewed image it turns "none" from "ready"
 * into "check", while "medium" is still rejected.
 */
const signals: InfringementSignal[] = [
  { type: "meta", label: "云端检测未完成", category: "other", entryId: null, entryTitle: null, detail: null },
];

it.each<[Parameters<typeof classifyExportGroup>[0], string]>([
  [{ review: "safe", conclusion: "high", signals }, "ready"],
  [{ review: "risk", conclusion: "none" }, "reject"],
  [{ review: "risk", conclusion: "not_checked" }, "reject"],
  [{ review: "unreviewed", conclusion: "not_checked", signals }, "unchecked"],
  [{ review: "unreviewed", conclusion: "high" }, "reject"],
  [{ review: "unreviewed", conclusion: "medium", signals }, "reject"],
  [{ review: "unreviewed", conclusion: "none", signals }, "check"],
  [{ review: "unreviewed", conclusion: "none", signals: [] }, "ready"],
  [{ review: "unreviewed", conclusion: "none" }, "ready"],
])("sorts %o into %s", (item, group) => {
  expect(classifyExportGroup(item)).toBe(group);
});
