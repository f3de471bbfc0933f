// Tells an edit from what resizing and compression do to a picture. The figures were found on a few hundred
// real designs with their copies, and on slogans with one digit changed. It is the text of a thread of
// `PixelComparer`, so it is plain JavaScript and requires nothing of the application.
/** @import { Raster } from "@main/lib/raster" */
/** @import { BlockRequest } from "./same-pixels" */
const { parentPort } = require("node:worker_threads");

const BLOCK_EDGE_PX = 4;
const BLOCK_PIXELS = BLOCK_EDGE_PX ** 2;
/** In levels of 255: what compression does to a flat area. */
const FLAT_TOLERANCE = 3;
/** Resizing moves an edge a little, and the difference that makes grows with the edge's contrast. */
const CONTRAST_TOLERANCE = 0.25;
/** A block stands out beyond these levels, plus this share of its tolerance, plus so many times the typical share. */
const OUTLIER = { levels: 1, share: 0.1, timesTypical: 5 };
/** Noise goes both ways. Along all edges together, a channel may lean to one side by this share of the tolerance. */
const MAX_TINT = 0.15;
/** Ink that one ground hides shows on the other. */
const GROUNDS = [0, 255];
const ANY_GROUND = [0];

parentPort?.on("message", (/** @type {BlockRequest} */ { first, second, hasCoarseHue }) => {
  parentPort?.postMessage(differOnlyByNoise(first, second, hasCoarseHue));
});

/**
 * For two RGBA rasters of one size, in whole blocks. No block may exceed its tolerance, nor stand out from the
 * rest: a copy differs a little along all its edges, while another digit differs in one spot alone.
 * Thin lines in another ink differ along all edges too, but always in the same direction.
 * @type {(first: Raster, second: Raster, hasCoarseHue: boolean) => boolean}
 */
function differOnlyByNoise(first, second, hasCoarseHue) {
  const [a, b] = [new Block(first), new Block(second)];
  const tally = new Tally(hasCoarseHue);
  for (let top = 0; top < first.height; top += BLOCK_EDGE_PX) {
    for (let left = 0; left < first.width; left += BLOCK_EDGE_PX) {
      a.moveTo(left, top);
      b.moveTo(left, top);
      if (a.isAll(a.firstPixel) && b.isAll(a.firstPixel)) continue;
      for (const ground of a.isOpaque && b.isOpaque ? ANY_GROUND : GROUNDS) tally.add(a, b, ground);
    }
    if (tally.worstShare > 1) return false;
  }
  return tally.isNoise();
}

/** The differences so far, as shares of their tolerance. In the sums a block weighs as much as its contrast. */
class Tally {
  worstShare = 0;
  worstOutlier = 0;
  weight = 0;
  shares = 0;
  tints = new Float64Array(3);

  /** @param {boolean} hasCoarseHue */
  constructor(hasCoarseHue) {
    this.hasCoarseHue = hasCoarseHue;
  }

  /** @type {(a: Block, b: Block, ground: number) => void} */
  add(a, b, ground) {
    const contrast = a.layOn(ground) + b.layOn(ground);
    const tolerance = FLAT_TOLERANCE + CONTRAST_TOLERANCE * contrast;
    const share = a.distanceTo(b, this.hasCoarseHue) / tolerance;
    this.worstOutlier = Math.max(this.worstOutlier, share - OUTLIER.levels / tolerance);
    this.worstShare = Math.max(this.worstShare, share);
    this.weight += contrast;
    this.shares += share * contrast;
    for (let channel = 0; channel < 3; channel++) {
      const tint = ((a.means[channel] ?? 0) - (b.means[channel] ?? 0)) / tolerance;
      this.tints[channel] = (this.tints[channel] ?? 0) + tint * contrast;
    }
  }

  isNoise() {
    const typicalShare = this.shares / this.weight || 0;
    return (
      this.worstOutlier <= OUTLIER.share + OUTLIER.timesTypical * typicalShare &&
      this.tints.every((tint) => Math.abs(tint) <= MAX_TINT * this.weight)
    );
  }
}

/** A window that moves over a raster. It has 65,000 places in a large one, so it reuses its memory. */
class Block {
  /** Red in the lowest byte, alpha in the highest. */
  pixels = new Int32Array(BLOCK_PIXELS);
  /** The reds, the greens and the blues, as `layOn` left them. */
  levels = new Float32Array(3 * BLOCK_PIXELS);
  means = new Float32Array(3);
  isOpaque = true;

  /** @param {Raster} raster */
  constructor({ data, width }) {
    this.source = new DataView(data.buffer, data.byteOffset, data.byteLength);
    this.width = width;
  }

  get firstPixel() {
    return this.pixels[0] ?? 0;
  }

  /** @type {(left: number, top: number) => void} */
  moveTo(left, top) {
    let common = -1;
    for (let row = 0; row < BLOCK_EDGE_PX; row++) {
      const start = (top + row) * this.width + left;
      for (let column = 0; column < BLOCK_EDGE_PX; column++) {
        const pixel = this.source.getInt32(4 * (start + column), true);
        this.pixels[row * BLOCK_EDGE_PX + column] = pixel;
        common &= pixel;
      }
    }
    this.isOpaque = common >>> 24 === 255;
  }

  /** @param {number} pixel */
  isAll(pixel) {
    for (let at = 0; at < BLOCK_PIXELS; at++) if (this.pixels[at] !== pixel) return false;
    return true;
  }

  /**
   * Answers the contrast on that grey: the mean distance of a level from the mean of its channel.
   * @param {number} ground
   */
  layOn(ground) {
    const { pixels, levels } = this;
    let distances = 0;
    for (let channel = 0; channel < 3; channel++) {
      const start = channel * BLOCK_PIXELS;
      let sum = 0;
      for (let at = 0; at < BLOCK_PIXELS; at++) {
        const pixel = pixels[at] ?? 0;
        const level = ground + (((pixel >> (8 * channel)) & 255) - ground) * (pixel >>> 24) * (1 / 255);
        levels[start + at] = level;
        sum += level;
      }
      const mean = sum / BLOCK_PIXELS;
      this.means[channel] = mean;
      for (let at = start; at < start + BLOCK_PIXELS; at++) distances += Math.abs((levels[at] ?? 0) - mean);
    }
    return distances / levels.length;
  }

  /**
   * With coarse hue, a difference that leaves the brightness as it is counts half.
   * @type {(other: Block, hasCoarseHue: boolean) => number}
   */
  distanceTo(other, hasCoarseHue) {
    const differenceAt = (/** @type {number} */ at) => (this.levels[at] ?? 0) - (other.levels[at] ?? 0);
    let sum = 0;
    for (let at = 0; at < BLOCK_PIXELS; at++) {
      const red = differenceAt(at);
      const green = differenceAt(at + BLOCK_PIXELS);
      const blue = differenceAt(at + 2 * BLOCK_PIXELS);
      const inColour = (Math.abs(red) + Math.abs(green) + Math.abs(blue)) / 3;
      const inBrightness = Math.abs(0.299 * red + 0.587 * green + 0.114 * blue);
      sum += hasCoarseHue ? (inColour + inBrightness) / 2 : inColour;
    }
    return sum / BLOCK_PIXELS;
  }
}
