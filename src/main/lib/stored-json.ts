// One damaged JSON column or state file must not make a whole list or the start fail, so it reads as empty.

import { readFileSync } from "node:fs";
import { isRecord } from "@shared/is-record";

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

export function storedTexts(json: string): string[] {
  return storedList(json).filter((item) => typeof item === "string");
}

/** Of a small file. A missing one has none. */
export function readStoredFields(path: string): Record<string, unknown> {
  try {
    return storedRecord(readFileSync(path, "utf8")) ?? {};
  } catch {
    return {};
  }
}
