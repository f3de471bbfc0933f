import { MAX_CORNER_PERCENT, MAX_CUT_DEPTH } from "@shared/clip-shape";
import type { BoardClipShape } from "@shared/types";
import { clamp } from "../boards/operations";

export type ShapeKind = BoardClipShape["kind"];
/** The kinds that need no template. */
export type DrawnKind = Exclude<ShapeKind, "custom">;

/** What the shape controls show. Radius and depth are percentages. */
export interface ShapeParams {
  rrRadius: number;
  ocDepth: number;
  ocRot: 0 | 45;
}

export const MAX_DEPTH_PERCENT = MAX_CUT_DEPTH * 100;
/** Half the depth at which all eight edges are equally long. */
const OCTAGON_PRECISE_DEPTH = (1 - Math.SQRT1_2) / 2;

export const FIRST_SHAPE_PARAMS: ShapeParams = {
  rrRadius: 25,
  ocDepth: OCTAGON_PRECISE_DEPTH * 100,
  ocRot: 0,
};

/** A square board has no shape at all. */
export function buildShape(kind: DrawnKind, params: ShapeParams): BoardClipShape | undefined {
  switch (kind) {
    case "square":
      return undefined;
    case "circle":
      return { kind };
    case "roundedRect":
      return { kind, radius: clamp(params.rrRadius, 0, MAX_CORNER_PERCENT) };
    case "octagon":
      return { kind, cutDepth: clamp(params.ocDepth, 0, MAX_DEPTH_PERCENT) / 100, rotation: params.ocRot };
  }
}

export function paramsOf(shape: BoardClipShape | undefined): Partial<ShapeParams> {
  if (shape?.kind === "roundedRect") return { rrRadius: shape.radius };
  if (shape?.kind === "octagon") return { ocDepth: shape.cutDepth * 100, ocRot: shape.rotation };
  return {};
}

/** With two decimals at most. */
export function fmtPct(percent: number): string {
  return String(Number(percent.toFixed(2)));
}

/** Digits and one point, after which further digits than two are cut. */
export function sanitizeDepthInput(raw: string): string {
  const [whole = "", ...decimals] = raw.replace(/[^\d.]/g, "").split(".");
  return decimals.length > 0 ? `${whole}.${decimals.join("").slice(0, 2)}` : whole;
}
