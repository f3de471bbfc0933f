import { testFinding, testResult } from "@kit/infringement-results";
import { expect, it } from "vitest";
import { type Filters, filterResults, NO_FILTERS, sortResults } from "./rules";

const KEYWORD = {
  type: "keyword",
  label: "文件名命中",
  category: "trademark",
  entryId: 2,
  entryTitle: null,
  detail: "品牌词",
} as const;

const RESULTS = sortResults([
  testResult("unchecked", { conclusion: "not_checked", coverage: "none" }),
  testResult("logo", { signals: [KEYWORD] }),
  testResult("cloud", {
    conclusion: "medium",
    review: "safe",
    findings: [testFinding({ source: "cloud", category: "character" })],
  }),
  testResult("copy", { conclusion: "high", findings: [testFinding({ entryDesc: "某 Logo" })] }),
]);

it.each<[Partial<Filters>, string[]]>([
  [{}, ["copy", "cloud", "logo", "unchecked"]],
  [{ search: " LOGO " }, ["copy", "logo"]],
  [{ search: "品牌" }, ["logo"]],
  [{ category: ["trademark"] }, ["copy"]],
  [{ coverage: ["none"] }, ["unchecked"]],
  [{ source: ["cloud", "vector"] }, ["cloud"]],
  [{ conclusion: ["high", "medium"], review: ["unreviewed"] }, ["copy"]],
])("filters by %j", (filters, names) => {
  expect(filterResults(RESULTS, { ...NO_FILTERS, ...filters }).map(({ sha256 }) => sha256)).toEqual(names);
});
