// How each kind of setting is read from its row, and checked and turned into row text.

import { isAbsolute } from "node:path";
import { AppError } from "@shared/errors";
import { isRecord } from "@shared/is-record";
import { type CredentialForm, secretsByPlace } from "./credentials";
import { decryptSecret, encryptSecret } from "./secret-box";

export interface StoredForm<Value> {
  /** Gives the default for a missing or damaged row. */
  read(stored: string | undefined): Value;
  /** Throws "E_PARAM" for a value that the field `name` cannot take. */
  write(value: unknown, name: string, before: FieldBefore): string;
}

export interface FieldBefore {
  /** As whoever changes the field was last given it. */
  shown: unknown;
  stored: string | undefined;
}

export function text<Value extends string = string>(fallback: NoInfer<Value>): StoredForm<Value> {
  return {
    read: (stored) => (stored ?? fallback) as Value,
    write(value, name) {
      if (typeof value !== "string") throw refusal(name, "文本", value);
      return value;
    },
  };
}

/** A relative path would name another folder whenever the application is started from somewhere else. */
export const absolutePathOrNone: StoredForm<string> = {
  ...text(""),
  write(value, name, before) {
    const path = text("").write(value, name, before);
    if (path !== "" && !isAbsolute(path)) throw refusal(name, "绝对路径", value);
    return path;
  },
};

export function oneOf<Word extends string>(words: readonly Word[], fallback: Word): StoredForm<Word> {
  return {
    ...text<Word>(fallback),
    write(value, name) {
      const word = words.find((allowed) => allowed === value);
      if (word === undefined) throw refusal(name, ` ${words.join(" / ")} 之一`, value);
      return word;
    },
  };
}

export function decimal(min: number, max: number, fallback: number): StoredForm<number> {
  return {
    read: (stored) => toNumber(stored) ?? fallback,
    write(value, name) {
      const number = toNumber(value);
      if (number !== undefined && number >= min && number <= max) return String(number);
      throw refusal(name, ` ${min}~${max} 之间的数值`, value);
    },
  };
}

export function integer(min: number, max: number, fallback: number): StoredForm<number> {
  return {
    ...decimal(min, max, fallback),
    write(value, name) {
      const number = toNumber(value) ?? Number.NaN;
      if (Number.isInteger(number) && number >= min && number <= max) return String(number);
      throw refusal(name, ` ${min}~${max} 之间的整数`, value);
    },
  };
}

export const flag: StoredForm<boolean> = {
  read: (stored) => stored === "1",
  write: (value) => (value ? "1" : "0"),
};

export function credentials<Value>(form: CredentialForm): StoredForm<Value> {
  return {
    read: (stored) => form.mapSecrets(form.parse(stored), decryptSecret) as Value,
    write(value, name, before) {
      // The message goes to the log, so it must not repeat what may be a secret.
      if (!isRecord(value)) throw new AppError("E_PARAM", `${name} 必须是对象`);
      const shown = secretsByPlace(form, isRecord(before.shown) ? before.shown : {});
      const stored = secretsByPlace(form, form.parse(before.stored));
      // Nobody removes a secret that is not shown: it is out of reach for the moment, and stays.
      const hidden = (place: string) => (shown.has(place) ? "" : (stored.get(place) ?? ""));
      return JSON.stringify(form.mapSecrets(value, (typed, place) => encryptSecret(typed || hidden(place))));
    },
  };
}

const DECIMAL_TEXT = /^\s*[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?\s*$/i;

/** `Number` alone would take "", null and false for 0, and a threshold of 0 makes every design a duplicate. */
export function toNumber(value: unknown): number | undefined {
  const number = typeof value === "string" && DECIMAL_TEXT.test(value) ? Number(value) : value;
  return typeof number === "number" && Number.isFinite(number) ? number : undefined;
}

function refusal(name: string, expected: string, value: unknown): AppError {
  return new AppError("E_PARAM", `${name} 必须是${expected}（收到 ${String(value)}）`);
}
