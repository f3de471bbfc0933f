// What the page keeps in local storage. Whatever is found there is read as something usable.

import type { OutputFormat, SuperResMode, SuperResScale } from "@shared/types";
import { DEFAULT_ROTATE_STEP_DEG } from "./boards/operations";

export const TOOLBAR_PREFS_KEY = "convert.toolbarPrefs.v1";
export const SHAPE_PRESETS_KEY = "convert.shapePresets.v1";

/**
 * A stored number of columns above this is not cut down to it, but replaced by the default.
 */
export const MAX_COLS = 8;
/**
 * Both ends belong to the range, here and in the scale's range below.
 */
export const ROTATE_STEP_RANGE = { min: 0.1, max: 360 };
export const SCALE_STEP_RANGE = { min: 0.1, max: 500 };
const DEFAULT_COLS = 4;
const DEFAULT_TEMPLATE = "{name}";

export interface ToolbarPrefs {
  cols: number;
  toolbarMode: "simple" | "expert";
  rotateStepDeg: number;
  scaleStepPct: number;
  format: OutputFormat;
  /** Of the exported files' names. */
  template: string;
  /** Super-resolution of the exported files. */
  srOn: boolean;
  srScale: SuperResScale;
  srMode: SuperResMode;
  /** Compression of those above `cpMB`. */
  cpOn: boolean;
  /**
   * A threshold per file, which exportOptions turns into bytes.
   */
  cpMB: number;
}

/**
 * Each field is judged on its own, so one bad value costs only itself and the other choices
 * survive.
 */
export function parseToolbarPrefs(text: string | null): ToolbarPrefs {
  const stored = parseRecord(text);
  // The columns are checked before they are rounded: 7.6 passes and becomes 8, while 8.4 is out of
  // range and gives the default 4. An empty template also falls back, since a file name is built
  // from it.
  return {
    cols: Math.round(within(stored.cols, { min: 1, max: MAX_COLS }) ?? DEFAULT_COLS),
    toolbarMode: stored.toolbarMode === "expert" ? "expert" : "simple",
    rotateStepDeg: within(stored.rotateStepDeg, ROTATE_STEP_RANGE) ?? DEFAULT_ROTATE_STEP_DEG,
    scaleStepPct: within(stored.scaleStepPct, SCALE_STEP_RANGE) ?? 10,
    format: stored.format === "png" ? "png" : "jpg",
    template: (typeof stored.template === "string" && stored.template) || DEFAULT_TEMPLATE,
    srOn: Boolean(stored.srOn),
    srScale: stored.srScale === 3 || stored.srScale === 4 ? stored.srScale : 2,
    srMode: stored.srMode === "enhance" ? "enhance" : "upscale",
    cpOn: Boolean(stored.cpOn),
    cpMB: typeof stored.cpMB === "number" && stored.cpMB > 0 ? stored.cpMB : 5,
  };
}

/**
 * Nothing is clamped: 9 against a maximum of 8 gives undefined, and the caller then supplies its
 * default. Numbers stored as strings are refused as well.
 */
export function within(value: unknown, { min, max }: { min: number; max: number }): number | undefined {
  return typeof value === "number" && value >= min && value <= max ? value : undefined;
}

/** A rounded rectangle; `value` is its radius in percent. */
interface RrPreset {
  name: string;
  value: number;
}

/** An octagon; `cutDepth` is a share of the side. */
interface OcPreset {
  name: string;
  cutDepth: number;
  rotation: 0 | 45;
}

export interface ShapePresets {
  rr: RrPreset[];
  oc: OcPreset[];
}

/**
 * The readers answer a list of one preset or none, so flatMap drops unreadable entries and keeps
 * the order of the rest. Anything but an array counts as no presets.
 */
export function parseShapePresets(text: string | null): ShapePresets {
  const { rr, oc } = parseRecord(text);
  return {
    rr: Array.isArray(rr) ? rr.flatMap(readRrPreset) : [],
    oc: Array.isArray(oc) ? oc.flatMap(readOcPreset) : [],
  };
}

/** Presets once had no names: a radius was a bare number. */
function readRrPreset(entry: unknown): RrPreset[] {
  if (typeof entry === "number") return [{ name: `${entry}%`, value: entry }];
  // An entry may be null or a string here. fieldsOf lets it be destructured without an exception,
  // and the type checks then reject it.
  const { name, value } = fieldsOf(entry);
  return typeof name === "string" && typeof value === "number" ? [{ name, value }] : [];
}

function readOcPreset(entry: unknown): OcPreset[] {
  const { name, cutDepth, rotation: storedRotation } = fieldsOf(entry);
  // The depth is the one field without a substitute; a missing name or rotation can be filled in.
  if (typeof cutDepth !== "number") return [];
  // Settled before the name is made, so that the name shows the rotation in use: a depth of 0.3 at
  // 45 becomes “30% · 45°”.
  const rotation = storedRotation === 45 ? 45 : 0;
  const defaultName = `${Math.round(cutDepth * 100)}% · ${rotation}°`;
  return [{ name: typeof name === "string" ? name : defaultName, cutDepth, rotation }];
}

/**
 * Text that JSON.parse rejects gives an empty record, from which the callers read their defaults.
 */
function parseRecord(text: string | null): Record<string, unknown> {
  try {
    return fieldsOf(JSON.parse(text ?? ""));
  } catch {
    return {};
  }
}

/**
 * Object() turns null and undefined into an empty object and wraps a primitive, so reading a field
 * of the result cannot throw. An object comes back as itself, not as a copy.
 */
function fieldsOf(value: unknown): Record<string, unknown> {
  return Object(value);
}
