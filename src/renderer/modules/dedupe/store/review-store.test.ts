import { testDedupeResult, testGroup } from "@kit/dedupe";
import { beforeEach, expect, it } from "vitest";
import { review, useReviewStore } from "./review-store";

const GROUPS = [
  testGroup("EXACT", "a", "b"),
  testGroup("VISUAL_SIMILAR", "c", "d", "e"),
  testGroup("GALLERY_CONFLICT", "f"),
];
const AT_FIRST = "KE PPP P";

beforeEach(() => {
  useReviewStore.setState(useReviewStore.getInitialState());
  const repeats = [testGroup("EXACT", "a", "z"), { ...testGroup("GALLERY_CONFLICT", "f"), id: "again" }];
  review().loadResult(testDedupeResult({ groups: [...GROUPS, ...repeats] }));
});

/** The initial letter of each item's decision. */
function decisions(): string {
  return review()
    .groups.map((group) => group.items.map(({ id }) => review().decisions[group.id]![id]![0]).join(""))
    .join(" ");
}

it("starts with the automatic groups decided, and excludes nothing that is undecided", () => {
  expect(decisions()).toBe(AT_FIRST);
  expect(review().getExcludeList()).toEqual(["b.png"]);
  expect(review().getStats()).toEqual({ total: 3, pending: 2, accepted: 1 });
});

it("leaves the spare copies in a group that awaits its review excluded", () => {
  const group = testGroup("VISUAL_SIMILAR", "resized", "original", "copy");
  group.items[2]!.decision = "EXCLUDE";

  review().loadResult(testDedupeResult({ groups: [group] }));

  expect(decisions()).toBe("PPE");
});

it.each<[string, () => void, string]>([
  ["更改决策", () => review().setItemDecision("c", "d", "EXCLUDE"), "KE PEP P"],
  ["接受推荐", () => review().acceptRecommendation("c"), "KE KEE P"],
  ["全部保留", () => review().keepAll("a"), "KK PPP P"],
  ["确认组（未决策项排除）", () => review().confirmGroup("c"), "KE EEE P"],
  ["批量接受全部", () => review().batchAcceptAll(), "KE KEE K"],
  ["批量排除全部", () => review().batchExcludeAll(), "KE EEE E"],
])("%s is one step of the history", (description, act, after) => {
  review().setFilter({ type: "EXACT" });

  act();
  expect(decisions()).toBe(after);
  review().undo();
  expect([decisions(), review().lastAction?.message]).toEqual([AT_FIRST, `撤销：${description}`]);
  review().redo();
  expect(decisions()).toBe(after);
});

it("records no step that changes nothing, and forgets what was undone at the next one", () => {
  review().setItemDecision("a", "a", "KEEP");
  review().confirmGroup("a");
  review().acceptRecommendation("f");
  review().undo();
  expect(review()).toMatchObject({ history: [], lastAction: null });

  review().keepAll("c");
  review().undo();
  review().keepAll("f");
  review().redo();
  expect(decisions()).toBe("KE PPP K");
});

it.each([
  [{ type: "VISUAL_SIMILAR" }, ["c"]],
  [{ status: "ACCEPTED" }, ["a"]],
  [{ hideAutoProcessed: true }, ["c", "f"]],
] as const)("filters by %o", (filter, ids) => {
  review().setFilter(filter);

  expect(
    review()
      .getFilteredGroups()
      .map(({ id }) => id),
  ).toEqual(ids);
});
