// A category's print size as it is typed. Only the finished size is held; the delivery size follows from it.

import { parseSize } from "@renderer/components/structure";
import { bleedOutputSize, normalizeBleed, ratioMatches } from "@shared/bleed";
import type { BleedSpec, CategoryWithCount, OutputFormat } from "@shared/types";

export interface PresetForm {
  width: string;
  height: string;
  bleed: BleedSpec;
  ratioW: string;
  ratioH: string;
  format: OutputFormat | "";
}

export type Side = "width" | "height";

export function presetFormOf({
  width,
  height,
  bleed,
  deliverRatio,
  deliverFormat,
}: CategoryWithCount): PresetForm {
  return {
    width: String(width ?? ""),
    height: String(height ?? ""),
    bleed: normalizeBleed(bleed),
    ratioW: String(deliverRatio?.w ?? ""),
    ratioH: String(deliverRatio?.h ?? ""),
    format: deliverFormat ?? "",
  };
}

/** The whole number that a text begins with, or 0: what counts while the user is still typing. */
export function liveNumber(text: string): number {
  return Math.max(0, Number.parseInt(text, 10) || 0);
}

export function figuresOf(form: PresetForm) {
  const finished = { width: liveNumber(form.width), height: liveNumber(form.height) };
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

export function finishedFromDelivery(
  side: Side,
  text: string,
  { top, right, bottom, left }: BleedSpec,
): string {
  if (!text.trim()) return "";
  return String(Math.max(0, liveNumber(text) - (side === "width" ? left + right : top + bottom)));
}

/** The preset's part of "categories:update". Throws the sentence to show when it could not be stored. */
export function presetFields(form: PresetForm, stored: PresetForm) {
  const { size, error } = parseSize(form.width, form.height);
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
