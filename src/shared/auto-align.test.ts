/*
 * Checks a transform by its effect rather than by its numbers. Each case alters one upright print,
 * and the resulting transform is applied to the print's four corners, which must land on the
 * expected box.
 */
import { expect, it } from "vitest";
import { type AutoAlignTransform, computeAutoAlignTransform, type PrintRegion } from "./auto-align";

const proxy = { width: 1000, height: 900 };
const canvas = { width: 400, height: 800 };
const wholeCanvas = { x: 0, y: 0, ...canvas };
const upright: PrintRegion = { cx: 500, cy: 450, w: 100, h: 200, angleDeg: 0 };

// Each box is left, top, right, bottom. With h 220 the scale stays max(400/100, 800/220) = 4, so
// the height becomes 880 and overhangs by 40 at both ends. In the template max(3, 3.5) = 3.5 gives
// a width of 350 about x = 250, hence 75 to 425.
it.each([
  { name: "an upright print", print: {}, rotation: 0, box: [0, 0, 400, 800] },
  { name: "a tilted print", print: { angleDeg: 30 }, rotation: 330, box: [0, 0, 400, 800] },
  {
    name: "a tilted print off centre",
    print: { cx: 700, cy: 300, angleDeg: -20 },
    rotation: 20,
    box: [0, 0, 400, 800],
  },
  { name: "a print too narrow", print: { h: 220 }, rotation: 0, box: [0, -40, 400, 840] },
  {
    name: "a print in a template",
    print: {},
    target: { x: 100, y: 40, width: 300, height: 700 },
    rotation: 0,
    box: [75, 40, 425, 740],
  },
])("stands $name upright over the target", ({ print, target = wholeCanvas, rotation, box }) => {
  const region = { ...upright, ...print };
  const [left, top, right, bottom] = box.map((edge) => expect.closeTo(edge, 6));

  const transform = computeAutoAlignTransform(region, proxy, canvas, target);

  expect(transform.rotation).toBe(rotation);
  // The corners keep their order, so a print standing upside down would fail although it fills the
  // same box.
  expect(cornersOnCanvas(region, transform)).toEqual([
    { x: left, y: top },
    { x: right, y: top },
    { x: right, y: bottom },
    { x: left, y: bottom },
  ]);
});

/** Where the board draws the print's corners, clockwise from the top left. */
function cornersOnCanvas({ cx, cy, w, h, angleDeg }: PrintRegion, transform: AutoAlignTransform) {
  const corners = [
    turn(-w / 2, -h / 2, angleDeg),
    turn(w / 2, -h / 2, angleDeg),
    turn(w / 2, h / 2, angleDeg),
    turn(-w / 2, h / 2, angleDeg),
  ];
  return corners.map((corner) => {
    const { x, y } = turn(
      (cx + corner.x - proxy.width / 2) * transform.scaleX,
      (cy + corner.y - proxy.height / 2) * transform.scaleY,
      transform.rotation,
    );
    return { x: x + canvas.width / 2 + transform.offsetX, y: y + canvas.height / 2 + transform.offsetY };
  });
}

/**
 * Works with angle and distance instead of the module's rotation formula, so a mistake there is
 * not repeated here.
 */
function turn(x: number, y: number, degrees: number) {
  const angle = Math.atan2(y, x) + (degrees * Math.PI) / 180;
  return { x: Math.hypot(x, y) * Math.cos(angle), y: Math.hypot(x, y) * Math.sin(angle) };
}
