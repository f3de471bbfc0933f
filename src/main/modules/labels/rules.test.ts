/*
 * Works through the labeller's decisions with numbers small enough to check by hand: the floor
 * drawn from a label's examples, the score of an image, and the choice among scored labels. The
 * floors are computed from a real `measureLikeness`, so those cases cover both steps together. The
 * choice is tested on bare candidates, without vectors.
 */
import { testLabel } from "@kit/labels";
import { vectorAt } from "@kit/vectors";
import { TimeSlice } from "@main/lib/time-slice";
import { describe, expect, it } from "vitest";
import { measureLikeness } from "./likeness";
import { calibrateFloor, type LabelModel, pickLabels, type ScoredCandidate, scoreLabel } from "./rules";

const label = testLabel({ name: "狗" });

describe("calibrateFloor", () => {
  /** Three unit vectors with the given similarities between them. */
  function triangle(ab: number, ac: number, bc: number): Float32Array[] {
    // The first vector lies on the x axis, so the x of the others is their similarity to it. `cy`
    // solves ab * ac + by * cy = bc: for 0.8, 0.7, 0.6 that is (0.6 - 0.56) / 0.6. An `ab` of 1
    // would divide by zero.
    const by = Math.sqrt(1 - ab ** 2);
    const cy = (bc - ab * ac) / by;
    return [
      Float32Array.of(1, 0, 0),
      Float32Array.of(ab, by, 0),
      Float32Array.of(ac, cy, Math.sqrt(1 - ac ** 2 - cy ** 2)),
    ];
  }

  // With two examples, 0.75 - 0.08 - 0.1 = 0.57, the last step being half of the 0.2 by which the
  // threshold lies under 0.5. The scattered three have a mean of 0.6 and a deviation of about
  // 0.216, capped to 0.12.
  it.each([
    ["one example: the threshold itself", [vectorAt(1)], 0.7, 0.7],
    ["two examples: a margin below their similarity", [vectorAt(1), vectorAt(0.75)], 0.3, 0.57],
    ["more: one deviation below their mean", triangle(0.8, 0.7, 0.6), 0.5, 0.6184],
    ["the same, stricter", triangle(0.8, 0.7, 0.6), 0.7, 0.7184],
    ["scattered examples: the deviation is capped", triangle(0.9, 0.5, 0.4), 0.5, 0.48],
    ["copies of one picture", Array(7).fill(vectorAt(0.3)), 0.5, 1],
  ])("%s", async (_, examples, threshold, floor) => {
    const likeness = await measureLikeness(label.id, new Map(examples.entries()), new TimeSlice());

    expect(calibrateFloor(likeness, threshold)).toBeCloseTo(floor, 4);
  });
});

describe("scoreLabel", () => {
  // The three nearest are 0.9, 0.6 and 0.3, which average 0.6. Two examples are divided by two,
  // not by three.
  it.each([
    { pos: [0.6, 0.9, 0.1, 0.3], neg: [0.2, 0.7, 0.4], score: 0.6, negSim: 0.7 },
    { pos: [0.6, 0.9], neg: [], score: 0.75, negSim: -1 },
  ])("averages the three nearest of $pos, and finds the nearest of $neg", ({ pos, neg, score, negSim }) => {
    const model: LabelModel = {
      label,
      mode: "exemplar",
      pos: pos.map(vectorAt),
      neg: neg.map(vectorAt),
      floor: 0,
    };

    expect(scoreLabel(model, vectorAt(1))).toMatchObject({
      score: expect.closeTo(score),
      negSim: expect.closeTo(negSim),
    });
  });
});

describe("pickLabels", () => {
  const mode = "text";

  // In the mixed case the best picture score is 0.72, so 0.66 clears the line at 0.65 and 0.6 does
  // not. The sentence at 0.55 stays because it is measured against its own mode.
  it.each<[string, Partial<ScoredCandidate>[], number[]]>([
    [
      "passes a score on its floor",
      [
        { score: 0.49, floor: 0.5 },
        { score: 0.5, floor: 0.5 },
      ],
      [0.5],
    ],
    ["wants 0.35 of examples, however low their floor", [{ score: 0.34 }, { score: 0.35 }], [0.35]],
    ["vetoes an image that is nearly as like a rejected one", [{ score: 0.7, negSim: 0.67 }], []],
    ["keeps one that is clearly further from it", [{ score: 0.7, negSim: 0.66 }], [0.7]],
    [
      "does not take any rejected picture for a veto on a sentence",
      [{ score: 0.3, negSim: 0.7, mode }],
      [0.3],
    ],
    ["vetoes what looks like one", [{ score: 0.3, negSim: 0.85, mode }], []],
    ["measures nothing against a vetoed label", [{ score: 0.9, negSim: 0.9 }, { score: 0.6 }], [0.6]],
    [
      "drops what lies far below the best of its own mode",
      [{ score: 0.55, mode }, { score: 0.6 }, { score: 0.66 }, { score: 0.72 }, { score: 0.4, mode }],
      [0.72, 0.66, 0.55],
    ],
    ["rounds to three places", [{ score: 0.81251 }], [0.813]],
  ])("%s", (_, candidates, confidences) => {
    // The defaults neither veto nor raise the floor, so a case names only what it is about; its
    // values come last and win.
    const picks = pickLabels(
      candidates.map((candidate) => ({
        label,
        mode: "exemplar",
        score: 0,
        negSim: -1,
        floor: 0,
        ...candidate,
      })),
    );

    expect(picks.map(({ confidence }) => confidence)).toEqual(confidences);
  });
});
