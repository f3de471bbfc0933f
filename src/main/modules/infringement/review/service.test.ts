/*
 * Puts verdicts on two checked designs by request and compares the risk library, the cloud
 * counters and the stored reviews before and after. The tests share one pair of designs, set up
 * and checked anew ahead of each test. An undo counts as exact when the library's entries equal
 * the list read before the verdict. The order of calls matters, since "unreviewed" takes back one
 * verdict per design, the newest in force.
 */
import { readFileSync } from "node:fs";
import { rowsOf } from "@kit/db";
import { failWrites } from "@kit/failing-db";
import { makeImage, makeImages } from "@kit/images";
import { useTinyModel } from "@kit/models";
import { ADVERTISING } from "@kit/moderation-cloud";
import { addViolation, check, riskEntries, useModerationCloud, useRiskLibrary } from "@kit/risk";
import { request } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { dbService } from "@main/services/db";
import type { InfringementResultItem, InfringementReview } from "@shared/types";
import { beforeEach, expect, it } from "vitest";

/** One design that the library knows, and one that only the cloud flags. */
let known: InfringementResultItem;
let flagged: InfringementResultItem;

beforeEach(async () => {
  useRiskLibrary();
  const cloud = await useModerationCloud();
  const paths = await makeImages(tempDir(), 2);
  // The entry has to exist before the check, or the first design would have no library finding.
  await addViolation(paths[0]!);
  // Three findings under two labels: a safe verdict counts 2 for the cartoon and 1 for the logo. A
  // risk verdict makes its entry from the first finding, and the further ones count as its
  // confirmation.
  cloud.flag(paths[1]!, { label: "cartoon" }, { label: "cartoon" }, { label: "logo", service: ADVERTISING });
  [known, flagged] = (await check(paths, { cloud: true })).items as [
    InfringementResultItem,
    InfringementResultItem,
  ];
});

const judge = (items: InfringementResultItem[], review: InfringementReview) =>
  request("infringement:review", { sha256: items.map(({ sha256 }) => sha256), review });
const reviews = async () => (await request("infringement:last-summary"))?.items.map(({ review }) => review);
const cloudCounts = () => rowsOf(dbService, "cloud_false_positive_stats").map(({ count }) => count);

it("adds a confirmed design to the library once, though the key is pressed twice, and takes it back", async () => {
  await useTinyModel();
  const before = await riskEntries();

  // The second request waits its turn, finds the flagged design at "risk" already and skips it,
  // hence its 0 events.
  const results = await Promise.all([judge([known, flagged], "risk"), judge([flagged], "risk")]);

  expect(results).toMatchObject([{ events: 2, addedEntries: 1 }, { events: 0 }]);
  const entries = await riskEntries();
  expect(entries).toMatchObject([
    { confirmedRisk: 1 },
    {
      title: "design-0002",
      category: "character",
      sha256: flagged.sha256,
      confirmedRisk: 1,
      hasEmbedding: true,
    },
  ]);
  expect(readFileSync(entries[1]!.imagePath!)).toEqual(readFileSync(flagged.path));

  expect(await judge([known, flagged], "unreviewed")).toMatchObject({ events: 2 });
  expect(await riskEntries()).toEqual(before);
  expect(rowsOf(dbService, "vec_risk_embeddings")).toEqual([]);
});

it("takes a design out of the library again when its verdict was a slip, and back in when that is undone", async () => {
  const before = await riskEntries();
  await judge([flagged], "risk");
  const added = await riskEntries();
  await judge([flagged], "safe");
  expect(await riskEntries()).toEqual(before);
  // Arrays must agree in length here, so a fourth finding, from an entry left in the library,
  // would fail the test.
  expect((await check([flagged.path])).items).toMatchObject([
    { review: "safe", findings: [{ source: "cloud" }, {}, {}] },
  ]);

  // Only the safe verdict goes. The risk verdict is in force again, and the entry withdrawn from
  // it comes back whole.
  await judge([flagged], "unreviewed");
  expect(await riskEntries()).toEqual(added);
  await judge([flagged], "unreviewed");
  expect(await riskEntries()).toEqual(before);
});

it("does not add a file that was changed after its check", async () => {
  await makeImage(flagged.path, { seed: 9 });

  expect(await judge([flagged], "risk")).toMatchObject({ events: 1, addedEntries: 0 });
});

it("records a false alarm once, outlasts the next check, and walks back verdict by verdict", async () => {
  expect(await judge([known, flagged], "safe")).toMatchObject({ events: 2, negativeSamples: 1 });
  await judge([known], "risk");
  // The sample of the first safe verdict has outlived the risk verdict, so none is added, while
  // the entry's false positives still rise to 2.
  expect(await judge([known], "safe")).toMatchObject({ negativeSamples: 0 });
  await check([known.path, flagged.path]);

  expect(await riskEntries()).toMatchObject([
    { falsePositive: 2, confirmedRisk: 1 },
    { kind: "negative", title: "负样本：design-0001", negativeOf: known.sha256 },
  ]);
  expect(cloudCounts()).toEqual([2, 1]);
  expect(await request("infringement:badges", { shas: [known.sha256, "unchecked"] })).toEqual({
    [known.sha256]: {
      sha256: known.sha256,
      conclusion: "high",
      coverage: "local_only",
      review: "safe",
      exportGroup: "ready",
    },
  });

  // The known design has safe, risk and safe behind it, so three steps lead to risk, safe and
  // unreviewed. The flagged one has a single verdict, and the later steps find nothing to undo.
  for (const review of ["risk", "safe", "unreviewed"]) {
    await judge([known, flagged], "unreviewed");
    expect(await reviews()).toEqual([review, "unreviewed"]);
  }
  expect(await riskEntries()).toMatchObject([{ falsePositive: 0, confirmedRisk: 0 }]);
  expect(cloudCounts()).toEqual([0, 0]);
});

it("undoes a group without touching a later verdict, and never returns to the undone one", async () => {
  const group = { groupKey: "entry:1", sha256: [known.sha256, flagged.sha256], review: "safe" as const };
  expect(await request("infringement:review-group", group)).toMatchObject({ events: 3 });
  await judge([known], "risk");

  expect(await request("infringement:undo-group-review", group)).toEqual({ undone: 3 });
  expect(await reviews()).toEqual(["risk", "unreviewed"]);

  // The risk verdict replaced a safe one that is undone by now, so its recorded old state must not
  // return.
  await judge([known], "unreviewed");
  expect(await reviews()).toEqual(["unreviewed", "unreviewed"]);
});

it("undoes a group only for the images that it is asked for", async () => {
  const groupOf = ({ sha256 }: InfringementResultItem) => ({ groupKey: "cloud::cartoon", sha256: [sha256] });
  await request("infringement:review-group", { ...groupOf(flagged), review: "risk" });
  expect(await request("infringement:undo-group-review", groupOf(known))).toEqual({ undone: 0 });
  await request("infringement:review-group", { ...groupOf(known), review: "safe" });

  // That is the known image and its own group event. The earlier group event stays with the
  // flagged image.
  expect(await request("infringement:undo-group-review", groupOf(known))).toEqual({ undone: 2 });

  expect(await reviews()).toEqual(["unreviewed", "risk"]);
  expect(await riskEntries()).toMatchObject([{ sha256: known.sha256 }, { sha256: flagged.sha256 }]);
});

it("asks once more about a safe design whose very file has become a violation since", async () => {
  const checkAgain = async () => (await check([known.path, flagged.path])).items.map(({ review }) => review);
  await judge([known, flagged], "safe");
  await addViolation(flagged.path);

  expect(await reviews()).toEqual(["safe", "unreviewed"]);
  expect(await checkAgain()).toEqual(["safe", "unreviewed"]);
  expect(await judge([flagged], "unreviewed")).toMatchObject({ events: 0 });
  // Two events and no more: the repeated check must not write a second reopening.
  expect(await request("infringement:review-events", flagged)).toMatchObject([
    { newReview: "unreviewed" },
    { newReview: "safe", undoneAt: null },
  ]);

  await judge([flagged], "safe");
  expect(await checkAgain()).toEqual(["safe", "safe"]);
});

it("finds a verdict behind any number of undone ones", async () => {
  await judge([known], "risk");
  // Leaves 25 undone safe events, all newer than the one risk event in force.
  for (let round = 0; round < 25; round++) {
    await judge([known], "safe");
    await judge([known], "unreviewed");
  }

  expect(await request("infringement:undo-review", known)).toEqual({ undone: true });
  expect(await request("infringement:undo-review", known)).toEqual({ undone: false });
});

it("leaves nothing of a verdict that cannot be stored", async () => {
  const before = await riskEntries();
  // The review is stored last, so the counters, the negative sample and the event are already
  // written when this fails, and must be rolled back.
  failWrites("UPDATE ON infringement_results");

  await expect(judge([known], "safe")).rejects.toThrow("disk is full");

  expect(await riskEntries()).toEqual(before);
  expect(await request("infringement:review-events", known)).toEqual([]);
});
