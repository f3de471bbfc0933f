// The last look at two pictures that agree in the large: one stroke of a character in small print, 己 for 已,
// shows only at the copy's own size. The figures were found on slogans and clip art, resized by several programs.
// It is the text of a thread of `PixelComparer`, like `block-difference.cjs`.
/** @import { Raster } from "@main/lib/raster" */
/** @import { SmallPrintRequest } from "./same-pixels" */
const { parentPort } = require("node:worker_threads");

const SPOT_EDGE_PX = 4;
/** A spot's difference counts as a share of its contrast plus these levels: an edge may differ up to twice as much. */
const BASE_CONTRAST = 256;
/** A spot stands out beyond this share plus so many times the typical one. */
const OUTLIER = { share: 0.034, shareIfLossy: 0.045, timesTypical: 2.5 };
/** Ink that one ground hides shows on the other. */
const GROUNDS = [0, 255];
const ANY_GROUND = [0];

parentPort?.on("message", (/** @type {SmallPrintRequest} */ request) => {
  parentPort?.postMessage(agreeInSmallPrint(request));
});

/**
 * For two RGBA rasters of one size: whether no spot differs much more than the edges do everywhere.
 * @param {SmallPrintRequest} request
 */
function agreeInSmallPrint({ first, second, isLossy, isTransparent }) {
  // In the sums a spot weighs as much as its contrast.
  const tally = { worstShare: 0, shares: 0, weight: 0 };
  for (const ground of isTransparent ? GROUNDS : ANY_GROUND) {
    const pair = new BrightnessPair(brightnessOn(ground, first), brightnessOn(ground, second), first);
    pair.addSpotsTo(tally);
  }
  const typicalShare = tally.shares / tally.weight || 0;
  return (
    tally.worstShare <= (isLossy ? OUTLIER.shareIfLossy : OUTLIER.share) + OUTLIER.timesTypical * typicalShare
  );
}

/**
 * Compression blurs hue, but harms brightness far less.
 * @type {(ground: number, picture: Raster) => Uint8Array}
 */
function brightnessOn(ground, { data: pixels, width, height }) {
  const levels = new Uint8Array(width * height);
  for (let index = 0, at = 0; index < levels.length; index++, at += 4) {
    const luma = (77 * (pixels[at] ?? 0) + 150 * (pixels[at + 1] ?? 0) + 29 * (pixels[at + 2] ?? 0)) >> 8;
    levels[index] = ground + ((luma - ground) * (pixels[at + 3] ?? 0)) / 255;
  }
  return levels;
}

/** Two planes of one size. A spot is named by the index of its top left pixel. */
class BrightnessPair {
  /**
   * @param {Uint8Array} a
   * @param {Uint8Array} b
   * @param {{ width: number, height: number }} size
   */
  constructor(a, b, { width, height }) {
    this.a = a;
    this.b = b;
    this.width = width;
    this.height = height;
    /** From a spot's corner to each of its pixels. */
    this.offsets = Int32Array.from(
      { length: SPOT_EDGE_PX ** 2 },
      (_, place) => Math.floor(place / SPOT_EDGE_PX) * width + (place % SPOT_EDGE_PX),
    );
  }

  /** @param {{ worstShare: number, shares: number, weight: number }} tally */
  addSpotsTo(tally) {
    const spots = this.findSpots();
    const extraSharpness = this.fitSharpness(spots);
    for (const { corner, contrast } of spots) {
      const share = this.differenceAt(corner, extraSharpness) / (BASE_CONTRAST + contrast);
      tally.worstShare = Math.max(tally.worstShare, share);
      tally.shares += share * contrast;
      tally.weight += contrast;
    }
  }

  /** Without those that are one level in both pictures: most of a design is. */
  findSpots() {
    const spots = [];
    for (let top = 1; top + SPOT_EDGE_PX < this.height; top += SPOT_EDGE_PX) {
      for (let left = 1; left + SPOT_EDGE_PX < this.width; left += SPOT_EDGE_PX) {
        const corner = top * this.width + left;
        const contrast = this.contrastAt(corner);
        if (contrast > 0) spots.push({ corner, contrast });
      }
    }
    return spots;
  }

  /**
   * Each program resizes a little softer or sharper than the next, but evenly: least squares find by how much.
   * @param {{ corner: number }[]} spots
   */
  fitSharpness(spots) {
    let [products, squares] = [0, 0];
    for (const { corner } of spots) {
      for (const offset of this.offsets) {
        const relief = this.reliefAt(corner + offset);
        products += relief * this.stepAt(corner + offset);
        squares += relief * relief;
      }
    }
    return products / squares || 0;
  }

  /** @param {number} corner */
  contrastAt(corner) {
    const { a, b, offsets } = this;
    let darkest = 255;
    let lightest = 0;
    for (let place = 0; place < offsets.length; place++) {
      const at = corner + (offsets[place] ?? 0);
      darkest = Math.min(darkest, a[at] ?? 0, b[at] ?? 0);
      lightest = Math.max(lightest, a[at] ?? 0, b[at] ?? 0);
    }
    return lightest - darkest;
  }

  /**
   * The largest in the spot that sharpness does not explain.
   * @type {(corner: number, extraSharpness: number) => number}
   */
  differenceAt(corner, extraSharpness) {
    let largest = 0;
    for (const offset of this.offsets) {
      const at = corner + offset;
      largest = Math.max(largest, Math.abs(this.stepAt(at) - extraSharpness * this.reliefAt(at)));
    }
    return largest;
  }

  /** @param {number} at */
  stepAt(at) {
    return (this.a[at] ?? 0) - (this.b[at] ?? 0);
  }

  /** @param {number} at */
  reliefAt(at) {
    return reliefIn(this.a, at, this.width) + reliefIn(this.b, at, this.width);
  }
}

/**
 * How far a pixel stands out from its four neighbours.
 * @type {(plane: Uint8Array, at: number, width: number) => number}
 */
function reliefIn(plane, at, width) {
  const around =
    (plane[at - 1] ?? 0) + (plane[at + 1] ?? 0) + (plane[at - width] ?? 0) + (plane[at + width] ?? 0);
  return 4 * (plane[at] ?? 0) - around;
}
