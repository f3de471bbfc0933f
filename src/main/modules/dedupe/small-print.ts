// The last look at two pictures that agree in the large: one stroke of a character in small print, 己 for 已,
// shows only at the copy's own size. The figures were found on slogans and clip art, resized by several programs.
import type { Raster } from "@main/lib/raster";
import { forEachStretch, TimeSlice, yieldToEventLoop } from "@main/lib/time-slice";

const SPOT_EDGE_PX = 4;
/** A spot's difference counts as a share of its contrast plus these levels: an edge may differ up to twice as much. */
const BASE_CONTRAST = 256;
/** A spot stands out beyond this share plus so many times the typical one. */
const OUTLIER = { share: 0.034, shareIfLossy: 0.045, timesTypical: 2.5 };
/** Ink that one ground hides shows on the other. */
const GROUNDS = [0, 255];
const ANY_GROUND = [0];

/** For two RGBA rasters of one size: whether no spot differs much more than the edges do everywhere. */
export async function agreeInSmallPrint(
  first: Raster,
  second: Raster,
  { isLossy, isTransparent }: { isLossy: boolean; isTransparent: boolean },
): Promise<boolean> {
  const tally: Tally = { worstShare: 0, shares: 0, weight: 0 };
  for (const ground of isTransparent ? GROUNDS : ANY_GROUND) {
    const pair = new BrightnessPair(await brightnessOn(ground, first), await brightnessOn(ground, second));
    await pair.addSpotsTo(tally);
  }
  const typicalShare = tally.shares / tally.weight || 0;
  return (
    tally.worstShare <= (isLossy ? OUTLIER.shareIfLossy : OUTLIER.share) + OUTLIER.timesTypical * typicalShare
  );
}

/** Compression blurs hue, but harms brightness far less. */
async function brightnessOn(ground: number, picture: Raster): Promise<Raster> {
  const { data: pixels, width, height } = picture;
  const data = new Uint8Array(width * height);
  await forEachStretch(data.length, (start, end) => {
    for (let index = start, at = 4 * start; index < end; index++, at += 4) {
      const luma = (77 * (pixels[at] ?? 0) + 150 * (pixels[at + 1] ?? 0) + 29 * (pixels[at + 2] ?? 0)) >> 8;
      data[index] = ground + ((luma - ground) * (pixels[at + 3] ?? 0)) / 255;
    }
  });
  // The next plane starts a time slice of its own.
  await yieldToEventLoop();
  return { data, width, height, channels: 1 };
}

/** In the sums a spot weighs as much as its contrast. */
interface Tally {
  worstShare: number;
  shares: number;
  weight: number;
}

interface Spot {
  /** The index of its top left pixel. */
  corner: number;
  contrast: number;
}

class BrightnessPair {
  private readonly a: Uint8Array;
  private readonly b: Uint8Array;
  private readonly width: number;
  private readonly height: number;
  /** From a spot's corner to each of its pixels. */
  private readonly offsets: Int32Array;
  private readonly slice = new TimeSlice();

  constructor(first: Raster, second: Raster) {
    [this.a, this.b, this.width, this.height] = [first.data, second.data, first.width, first.height];
    this.offsets = Int32Array.from(
      { length: SPOT_EDGE_PX ** 2 },
      (_, place) => Math.floor(place / SPOT_EDGE_PX) * first.width + (place % SPOT_EDGE_PX),
    );
  }

  async addSpotsTo(tally: Tally): Promise<void> {
    const rows = await this.findSpots();
    const extraSharpness = await this.fitSharpness(rows);
    for (const row of rows) {
      for (const { corner, contrast } of row) {
        const share = this.differenceAt(corner, extraSharpness) / (BASE_CONTRAST + contrast);
        tally.worstShare = Math.max(tally.worstShare, share);
        tally.shares += share * contrast;
        tally.weight += contrast;
      }
      await this.slice.yieldIfSpent();
    }
  }

  /** Row by row, without those that are one level in both pictures: most of a design is. */
  private async findSpots(): Promise<Spot[][]> {
    const rows: Spot[][] = [];
    for (let top = 1; top + SPOT_EDGE_PX < this.height; top += SPOT_EDGE_PX) {
      const row: Spot[] = [];
      for (let left = 1; left + SPOT_EDGE_PX < this.width; left += SPOT_EDGE_PX) {
        const corner = top * this.width + left;
        const contrast = this.contrastAt(corner);
        if (contrast > 0) row.push({ corner, contrast });
      }
      rows.push(row);
      await this.slice.yieldIfSpent();
    }
    return rows;
  }

  /** Each program resizes a little softer or sharper than the next, but evenly: least squares find by how much. */
  private async fitSharpness(rows: Spot[][]): Promise<number> {
    const sums = { products: 0, squares: 0 };
    for (const row of rows) {
      for (const { corner } of row) this.addToFit(corner, sums);
      await this.slice.yieldIfSpent();
    }
    return sums.products / sums.squares || 0;
  }

  private addToFit(corner: number, sums: { products: number; squares: number }): void {
    for (const offset of this.offsets) {
      const relief = this.reliefAt(corner + offset);
      sums.products += relief * this.stepAt(corner + offset);
      sums.squares += relief * relief;
    }
  }

  private contrastAt(corner: number): number {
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

  /** The largest in the spot that sharpness does not explain. */
  private differenceAt(corner: number, extraSharpness: number): number {
    let largest = 0;
    for (const offset of this.offsets) {
      const at = corner + offset;
      largest = Math.max(largest, Math.abs(this.stepAt(at) - extraSharpness * this.reliefAt(at)));
    }
    return largest;
  }

  private stepAt(at: number): number {
    return (this.a[at] ?? 0) - (this.b[at] ?? 0);
  }

  private reliefAt(at: number): number {
    return reliefIn(this.a, at, this.width) + reliefIn(this.b, at, this.width);
  }
}

/** How far a pixel stands out from its four neighbours. */
function reliefIn(plane: Uint8Array, at: number, width: number): number {
  const around =
    (plane[at - 1] ?? 0) + (plane[at + 1] ?? 0) + (plane[at - width] ?? 0) + (plane[at + width] ?? 0);
  return 4 * (plane[at] ?? 0) - around;
}
