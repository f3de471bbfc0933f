import { expect, it } from "vitest";
import { getRunContext } from "./run-context";

it.each([
  ["#/dedupe?runId=42&nodeId=7", { runId: "42", nodeId: "7" }],
  ["#/dedupe?runId=42&nodeId=", null],
  ["#/dedupe?runId=42", null],
  ["#/dedupe", null],
])("reads %s as %j", (hash, context) => {
  expect(getRunContext(hash)).toEqual(context);
});
