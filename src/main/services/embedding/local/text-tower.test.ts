/*
 * Tests the CLIP tokenizer and the text tower that uses it, with a small vocabulary and merge list
 * written to temporary files. The tokenizer tests mostly turn ids back into tokens to show how a
 * text was split. The tower tests run generated models with and without pooling and look at which
 * places of the vector are filled.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterTest } from "@kit/cleanup";
import { byteVocabulary } from "@kit/models";
import { textTower } from "@kit/onnx";
import { tempDir } from "@kit/temp";
import { describe, expect, it } from "vitest";
import { ClipTextOnnxProvider } from "./text-tower";
import { CLIP_EOT, CLIP_SOT, ClipBpeTokenizer } from "./tokenizer";

/**
 * The merge list below also joins "x y", but "xy" has no id here. That is why "xyz" keeps only its
 * last letter: a token outside the vocabulary is dropped.
 */
const VOCABULARY = { ...byteVocabulary(), he: 600, hel: 601, "ll</w>": 602, aa: 603 };
const tokenOf = new Map(Object.entries(VOCABULARY).map(([token, id]) => [id, token]));

async function write(content: string | Buffer) {
  const path = join(tempDir(), "file");
  await writeFile(path, content);
  return path;
}

async function loadTokenizer() {
  // Mixed line ends, a version line and an empty line are part of the sample, so the reader has to
  // cope with all three.
  const merges = "#version: 0.2\r\nh e\r\nhe l\n\nl l</w>\na a\nx y\n";
  return ClipBpeTokenizer.load(await write(JSON.stringify(VOCABULARY)), await write(merges));
}

describe("the tokenizer", () => {
  it.each([
    ["he", "h e</w>"],
    ["hehe", "he h e</w>"],
    ["  HELLO\u0085\t ll ", "hel l o</w> ll</w>"],
    ["aaaa", "aa a a</w>"],
    ["don't", "d o n</w> ' t</w>"],
    ["a{12}!", "a</w> {</w> 1</w> 2</w> } !</w>"],
    ["a <|endoftext|> b", "a</w> <|endoftext|> b</w>"],
    ["xyz", "z</w>"],
  ])("splits %j into %s", async (text, tokens) => {
    const tokenizer = await loadTokenizer();
    const split = () =>
      tokenizer
        .encode(text)
        .map((id) => tokenOf.get(id))
        .join(" ");

    expect([split(), split()]).toEqual([tokens, tokens]);
  });

  it("gives bytes the ids that CLIP knows them by", async () => {
    const tokenizer = await loadTokenizer();
    // The two Chinese characters form one word of six bytes, and only its last id has the 256
    // added that marks the end of a word: 243 + 256 = 499. The digits are words of one character
    // each.
    expect(tokenizer.encode("a 123 出单")).toEqual([320, 272, 273, 274, 161, 229, 118, 161, 235, 499]);
  });

  it("fails with the parser's words for a vocabulary that is not JSON", async () => {
    await expect(ClipBpeTokenizer.load(await write('{"a":'), await write(""))).rejects.toThrow("JSON");
  });

  it("pads a short text and cuts a long one before the end marker", async () => {
    const tokenizer = await loadTokenizer();
    const encode = (text: string) =>
      Object.values(tokenizer.encodeForClip(text)).map((values) => [...values]);
    const times = (count: number, value: number) => Array(count).fill(value);

    expect(encode("")).toEqual([
      [CLIP_SOT, CLIP_EOT, ...times(75, 0)],
      [1, 1, ...times(75, 0)],
    ]);
    // Of the 80 words 75 stay, since the two markers need the other two of the 77 places.
    expect(encode("a ".repeat(80))).toEqual([[CLIP_SOT, ...times(75, 320), CLIP_EOT], times(77, 1)]);
  });
});

describe("the text tower", () => {
  async function openTower(model: Buffer) {
    const tower = new ClipTextOnnxProvider(await write(model), await loadTokenizer());
    afterTest(() => tower.dispose());
    await tower.init();
    return tower;
  }
  const nonZero = (vector: Float32Array) =>
    Object.fromEntries([...vector.entries()].filter(([, value]) => value));

  it("feeds ids and mask, and hands each caller a unit vector of its own", async () => {
    const tower = await openTower(textTower());
    // Spoils the first answer. The next call trims to the same text, so a kept vector that was
    // shared with the caller would come back full of sevens.
    (await tower.embedText("a b")).fill(7);

    // Four tokens of equal weight in a vector of length 1 give 0.5 each, as 4 × 0.25 = 1.
    expect(nonZero(await tower.embedText(" a b "))).toEqual({
      320: 0.5,
      321: 0.5,
      [CLIP_SOT % 512]: 0.5,
      [CLIP_EOT % 512]: 0.5,
    });
    await tower.dispose();
    await expect(tower.embedText("a b")).rejects.toThrow("文本模型未初始化");
  });

  it("takes the end marker's position from a model that does not pool", async () => {
    const tower = await openTower(textTower({ pooled: false }));
    expect(nonZero(await tower.embedText("a b"))).toEqual({ [CLIP_EOT % 512]: 1 });
  });
});
