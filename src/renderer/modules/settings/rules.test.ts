import { ZERO_BLEED } from "@shared/constants";
import { describe, expect, it } from "vitest";
import { moveTo, type Place } from "./places";
import { AS_FINISHED, type PresetForm, presetFields } from "./tabs/categories/preset-form";
import { searchTree, type TreeNode } from "./tabs/categories/tree";

it.each([
  ["ai", "removebg", { category: "ai", aiSub: "removebg" }],
  ["overview", "structure", { category: "gallery", gallerySub: "structure" }],
  ["organize", null, { category: "gallery", gallerySub: "structure" }],
  ["about", null, { category: "help" }],
  ["unknown", null, {}],
] as const)("follows a link to %s, %s", (tab, sub, change) => {
  const start: Place = { category: "overview", aiSub: "dedupe", gallerySub: "location" };
  expect(moveTo(start, tab, sub)).toEqual({ ...start, ...change });
});

describe("searching the tree", () => {
  const node = (name: string, code: string | null, ...children: TreeNode[]) =>
    ({ record: { name, code }, children }) as TreeNode;
  const outline = (nodes: TreeNode[]): string =>
    nodes
      .map(({ record, children }) => record.name + (children.length ? `(${outline(children)})` : ""))
      .join();
  const tree = [
    node(
      "夏日",
      "A",
      node("T恤", "T", node("小狗", "DOG"), node("杂项", null)),
      node("夏帽", "H", node("猫", "C")),
    ),
    node("冬日", "B", node("杯子", "M", node("雪", "S"))),
  ];

  it.each([
    [" dog ", "夏日(T恤(小狗))"],
    ["b", "冬日(杯子)"],
    ["夏", "夏日(夏帽(猫))"],
    ["秋", ""],
  ])("for %j shows %j", (text, shown) => expect(outline(searchTree(tree, text))).toBe(shown));
});

describe("a category's preset without a size", () => {
  const noSize = { width: "", height: "", typedAs: AS_FINISHED, ratioW: "", ratioH: "" };
  const blank: PresetForm = { ...noSize, bleed: ZERO_BLEED, format: "" };

  it.each([{ bleed: { ...ZERO_BLEED, top: 10 } }, { ratioW: "67" }, { format: "png" as const }])(
    "is refused with %j, which would not be stored",
    (change) => expect(() => presetFields({ ...blank, ...change }, blank)).toThrow("请先填写目标尺寸"),
  );

  it("lets the other fields be saved", () => expect(presetFields(blank, blank)).not.toHaveProperty("width"));
});
