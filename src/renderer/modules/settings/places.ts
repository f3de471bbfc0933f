// The views of the settings, and how a link from another page chooses among them.

import type { SettingsAiSub, SettingsGallerySub, SettingsSub, SettingsTab } from "@renderer/stores/ui-store";

export type MainCategory = SettingsTab;
export type GallerySub = SettingsGallerySub;
export type AiSub = SettingsAiSub;

export interface Place {
  category: MainCategory;
  gallerySub: GallerySub;
  aiSub: AiSub;
}

export type Navigate = (category: MainCategory, sub?: SettingsSub) => void;

export const MAIN_CATEGORIES: readonly { id: MainCategory; label: string }[] = [
  { id: "overview", label: "状态总览" },
  { id: "gallery", label: "图库" },
  { id: "ai", label: "智能功能" },
  { id: "collab", label: "多人协作" },
  { id: "appearance", label: "外观" },
  { id: "help", label: "帮助与关于" },
];

export const GALLERY_SUBS: readonly { id: GallerySub; label: string }[] = [
  { id: "location", label: "图库位置" },
  { id: "structure", label: "图库结构" },
];

export const AI_SUBS: readonly { id: AiSub; label: string }[] = [
  { id: "dedupe", label: "图片去重 · AI 打标" },
  { id: "superres", label: "高清放大" },
  { id: "removebg", label: "一键抠图" },
  { id: "segment", label: "印花点选分割" },
  { id: "infringement", label: "侵权自检" },
];

/** The ids of an earlier layout of the page. */
const LEGACY_TAB_MAP: Record<string, Partial<Place>> = {
  preferences: { category: "overview" },
  categories: { category: "gallery", gallerySub: "structure" },
  library: { category: "gallery", gallerySub: "location" },
  organize: { category: "gallery", gallerySub: "structure" },
  model: { category: "ai" },
  about: { category: "help" },
};

/** A sub-page decides the category, whichever came with it. */
export function moveTo(from: Place, tab: string | null, sub?: SettingsSub | null): Place {
  const category = MAIN_CATEGORIES.find(({ id }) => id === tab)?.id ?? from.category;
  const place = { ...from, category, ...LEGACY_TAB_MAP[tab ?? ""] };
  if (!sub) return place;
  if (sub === "location" || sub === "structure") return { ...place, category: "gallery", gallerySub: sub };
  return { ...place, category: "ai", aiSub: sub };
}

export function queryOf(hash: string): URLSearchParams {
  return new URLSearchParams(hash.split("?")[1]);
}
