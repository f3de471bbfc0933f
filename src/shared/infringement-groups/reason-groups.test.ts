/*
 * Checks how results are sorted into groups by reason: which finding speaks for an image, what key
 * and wording follow from it, and how images with the same key add up. Small builders fill in
 * whole findings, signals and items, so a case spells out only the fields it depends on. The cases
 * share no state and can run in any order.
 */
import type { InfringementConclusion, InfringementFinding, InfringementSignal } from "@shared/types";
import { describe, expect, it } from "vitest";
import { buildGroups, groupKeyOf, primaryFinding } from "./reason-groups";

const finding = (fields: Partial<InfringementFinding>): InfringementFinding => ({
  source: "cloud",
  riskLevel: "high",
  category: "other",
  entryId: null,
  entryTitle: null,
  label: "命中",
  description: null,
  confidence: null,
  similarity: null,
  ...fields,
});

const signal = (fields: Partial<InfringementSignal>): InfringementSignal => ({
  type: "keyword",
  label: "提示",
  category: "other",
  entryId: null,
  entryTitle: null,
  detail: null,
  ...fields,
});

const hit = (sha256: string, conclusion: InfringementConclusion, fields: Partial<InfringementFinding>) => ({
  sha256,
  conclusion,
  findings: [finding(fields)],
  signals: [],
});

describe("primaryFinding", () => {
  // The number is the index of the expected finding. An empty object keeps the defaults, high and
  // cloud, so in the first row it beats a sha256 match of level medium. JSON.parse gets the level
  // "low" past the type check.
  it.each<[string, Partial<InfringementFinding>[], number]>([
    ["the graver level before the stronger source", [{ source: "sha256", riskLevel: "medium" }, {}], 1],
    ["the strongest source of a level", [{}, { source: "phash" }, { source: "sha256" }], 2],
    ["the earlier of two equals", [{ entryId: 2 }, { entryId: 1 }], 0],
    ["a known level before an unknown one", [JSON.parse('{"riskLevel":"low"}'), { riskLevel: "medium" }], 1],
  ])("takes %s and leaves the list as it was", (_name, fields, index) => {
    const findings = fields.map(finding);
    expect(primaryFinding({ findings })).toEqual(finding(fields[index]!));
    // Building the list afresh gives something to compare with; a sort in place would have
    // reordered `findings`.
    expect(findings).toEqual(fields.map(finding));
  });
});

describe("the group of an image", () => {
  // The first row also has a signal, which a finding overrides. In the fourth, the first signal
  // decides, and its entry id 7 appears in the key while the group's `entryId` stays null.
  it.each([
    {
      findings: [finding({ entryId: 12, entryDesc: "商标", entryImage: "/risk/12.png" })],
      signals: [signal({})],
      group: {
        key: "entry:12",
        kind: "entry",
        title: "风险库条目 #12",
        reason: "商标；命中",
        entryId: 12,
        entryImage: "/risk/12.png",
      },
    },
    {
      findings: [finding({ service: "baseline", description: "标志" })],
      signals: [],
      group: {
        key: "cloud:baseline:命中",
        kind: "cloud",
        title: "命中",
        reason: "标志；命中",
        entryId: null,
      },
    },
    { findings: [finding({})], signals: [], group: { key: "cloud::命中", entryImage: null } },
    {
      findings: [],
      signals: [signal({ entryId: 7, entryTitle: "米老鼠", detail: "卡通形象" }), signal({})],
      group: { key: "signal:keyword:7", kind: "signal", title: "米老鼠", reason: "卡通形象", entryId: null },
    },
    {
      findings: [],
      signals: [signal({})],
      group: { key: "signal:keyword:提示", title: "提示", reason: "提示" },
    },
  ])("is $group.key", ({ group, ...evidence }) => {
    expect(groupKeyOf(evidence)).toBe(group.key);
    // Only the listed fields are compared, but there must be exactly one group. The conclusion
    // "none" does not keep an image out.
    expect(buildGroups([{ sha256: "a", conclusion: "none", ...evidence }])).toMatchObject([group]);
  });

  it("is none without findings and signals", () => {
    const evidence = { findings: [], signals: [] };
    expect(groupKeyOf(evidence)).toBeNull();
    expect(buildGroups([{ sha256: "a", conclusion: "none", ...evidence }])).toEqual([]);
  });
});

describe("buildGroups", () => {
  it("describes a group by its first image and counts the images' conclusions", () => {
    const groups = buildGroups([
      hit("a", "medium", { entryId: 1, entryTitle: "先" }),
      hit("b", "high", { entryId: 1, entryTitle: "后" }),
      hit("c", "none", { entryId: 1 }),
    ]);

    expect(groups).toMatchObject([
      { title: "先", count: 3, high: 1, medium: 1, sampleSha256: "a", shas: ["a", "b", "c"] },
    ]);
  });

  it("gives a group only the reason that holds for all of its images", () => {
    // The description contains the separator itself, so the reason splits into three parts; a
    // differing label removes only the last.
    const same = { entryId: 1, entryDesc: "商标；勾形", label: "完全相同" };

    expect(buildGroups([hit("a", "high", same), hit("b", "high", same)])).toMatchObject([
      { reason: "商标；勾形；完全相同" },
    ]);
    expect(
      buildGroups([hit("a", "high", same), hit("b", "medium", { ...same, label: "构图近似" })]),
    ).toMatchObject([{ reason: "商标；勾形" }]);
  });

  it("orders by high, then medium, then count, then first appearance", () => {
    const conclusionsByEntry: InfringementConclusion[][] = [
      ["none"],
      ["none"],
      ["none", "none", "none"],
      ["medium", "medium"],
      ["high"],
    ];
    const items = conclusionsByEntry.flatMap((conclusions, entryId) =>
      conclusions.map((conclusion) => hit("a", conclusion, { entryId })),
    );

    // Entry 4 has the one high, 3 has two mediums and 2 has three images. Entries 0 and 1 tie and
    // keep their order, as the sort is stable.
    expect(buildGroups(items).map((group) => group.entryId)).toEqual([4, 3, 2, 0, 1]);
  });
});
