// One damaged JSON column must not make a whole list unreadable, so it reads as empty.

import { isRecord } from "@main/lib/is-record";

export function storedValue(json: string | null | undefined): unknown {
  try {
    return JSON.parse(json ?? "null");
  } catch {
    return null;
  }
}

export function storedList<Item>(json: string | null | undefined): Item[] {
  const value = storedValue(json);
  return Array.isArray(value) ? value : [];
}

export function storedRecord<Shape>(json: string | null | undefined): Shape | null {
  const value = storedValue(json);
  return isRecord(value) ? (value as Shape) : null;
}

export function storedKeywords(json: string): string[] {
  return storedList(json).filter((keyword) => typeof keyword === "string");
}
