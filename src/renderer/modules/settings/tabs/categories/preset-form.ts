// A category's print size as it is typed: with its bleed or without, whichever the factory has named.

import { parseSize } from "@renderer/components/structure";
import { bleedOutputSize, normalizeBleed, ratioMatches } from "@shared/bleed";
import type { BleedSpec, CategoryWithCount, OutputFormat } from "@shared/types";

export interface PresetForm {
  width: string;
  height: string;
  /** What the two texts mean, which a bleed that is entered later must not change. */
  typedAs: Record<Side, SizeBasis>;
  bleed: BleedSpec;
  ratioW: string;
  ratioH: string;
  format: OutputFormat | "";
}

export type Side = "width" | "height";
/** The finished size is without the bleed, the delivery size with it. */
export type SizeBasis = "finished" | "delivery";

export const AS_FINISHED: PresetForm["typedAs"] = { width: "finished", height: "finished" };

export function presetFormOf(
  { width, height, bleed, deliverRatio, deliverFormat }: CategoryWithCount,
  typedAs = AS_FINISHED,
): PresetForm {
  const stored: PresetForm = {
    width: String(width ?? ""),
    height: String(height ?? ""),
    typedAs: AS_FINISHED,
    bleed: normalizeBleed(bleed),
    ratioW: String(deliverRatio?.w ?? ""),
    ratioH: String(deliverRatio?.h ?? ""),
    format: deliverFormat ?? "",
  };
  return {
    ...stored,
    width: sizeText(stored, "width", typedAs.width),
    height: sizeText(stored, "height", typedAs.height),
    typedAs,
  };
}

/** One side as it reads with or without the bleed. */
export function sizeText(form: PresetForm, side: Side, basis: SizeBasis): string {
  const { top, right, bottom, left } = form.bleed;
  const pixels = Number(form[side]);
  if (form.typedAs[side] === basis || !(pixels > 0)) return form[side];
  const bleedPx = side === "width" ? left + right : top + bottom;
  return String(basis === "delivery" ? pixels + bleedPx : Math.max(0, pixels - bleedPx));
}

/** The whole number that a text begins with, or 0: what counts while the user is still typing. */
function liveNumber(text: string): number {
  return Math.max(0, Number.parseInt(text, 10) || 0);
}

export function figuresOf(form: PresetForm) {
  const finished = {
    width: liveNumber(sizeText(form, "width", "finished")),
    height: liveNumber(sizeText(form, "height", "finished")),
  };
  const [w, h] = [liveNumber(form.ratioW), liveNumber(form.ratioH)];
  const ratio = w > 0 && h > 0 ? { w, h } : null;
  if (finished.width === 0 || finished.height === 0) return { ratio };
  // The factory's ratio is that of the print area; the bleed is added afterwards.
  return {
    ratio,
    finished,
    delivery: bleedOutputSize(finished, form.bleed),
    matches: ratioMatches(finished, ratio),
  };
}

/** The preset's part of "categories:update". Throws the sentence to show when it could not be stored. */
export function presetFields(form: PresetForm, stored: PresetForm) {
  const { size, error } = parseSize(
    sizeText(form, "width", "finished"),
    sizeText(form, "height", "finished"),
  );
  if (error) throw new Error(error);
  if (!size && stored.width) throw new Error("目标尺寸设置后只能修改，不能清空");
  // The main process stores these only together with a size.
  if (!size && !isSamePreset({ ...form, width: stored.width, height: stored.height }, stored)) {
    throw new Error("出血、要求比例和交付格式要和目标尺寸一起保存，请先填写目标尺寸");
  }
  return {
    ...size,
    bleed: form.bleed,
    deliverRatio: figuresOf(form).ratio,
    deliverFormat: form.format || null,
  };
}

export function isSamePreset(a: PresetForm, b: PresetForm): boolean {
  return JSON.stringify(a) === JSON.stringify(b);
}
