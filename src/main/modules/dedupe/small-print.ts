// The last look at two pictures that agree in the large: one stroke of a character in small print, 己 for 已,
// shows only at the copy's own size. The figures were found on slogans and clip art, resized by several programs.
import { openRaster, type Raster, toRaster } from "@main/lib/raster";
import { forEachStretch, TimeSlice } from "@main/lib/time-slice";

const SPOT_EDGE_PX = 4;
/** A spot's difference is taken as a share of its contrast plus these levels, so an edge may differ up to twice as much. */
const BASE_CONTRAST = 256;
/** A spot stands out beyond this share plus so many times the typical one. */
const OUTLIER = { share: 0.034, shareIfLossy: 0.045, timesTypical: 2.5 };
/** Compression blurs hue, but harms brightness far less. */
const LUMA: [number, number, number] = [0.299, 0.587, 0.114];
/** Ink that one ground hides shows on the other. */
const GROUNDS = ["#000000", "#ffffff"];

/** For two RGBA rasters of one size: whether no spot differs in brightness much more than the edges do everywhere. */
export async function agreeInSmallPrint(first: Raster, second: Raster, isLossy: boolean): Promise<boolean> {
  let [worst, shares, weight] = [0, 0, 0];
  for (const ground of GROUNDS) {
    const pair = new Pair(
      ...(await Promise.all([brightnessOn(ground, first), brightnessOn(ground, second)])),
    );
    await pair.allowForSharpness();
    const slice = new TimeSlice();
    for (let top = 1; top + SPOT_EDGE_PX < first.height; top += SPOT_EDGE_PX) {
      for (let left = 1; left + SPOT_EDGE_PX < first.width; left += SPOT_EDGE_PX) {
        const { difference, contrast } = pair.measureSpot(left, top);
        const share = difference / (BASE_CONTRAST + contrast);
        worst = Math.max(worst, share);
        shares += share * contrast;
        weight += contrast;
      }
      await slice.yieldIfSpent();
    }
  }
  return (
    worst <= (isLossy ? OUTLIER.shareIfLossy : OUTLIER.share) + OUTLIER.timesTypical * (shares / weight || 0)
  );
}

function brightnessOn(background: string, picture: Raster): Promise<Raster> {
  return toRaster(openRaster(picture).flatten({ background }).recomb([LUMA, LUMA, LUMA]).extractChannel(0));
}

/** Two planes of brightness. */
class Pair {
  private readonly a: Uint8Array;
  private readonly b: Uint8Array;
  private readonly width: number;
  /** How much of the relief the first has more than the second. */
  private extraSharpness = 0;

  constructor(first: Raster, second: Raster) {
    [this.a, this.b, this.width] = [first.data, second.data, first.width];
  }

  /** Each program resizes a little softer or sharper than the next, but evenly: least squares find by how much. */
  async allowForSharpness(): Promise<void> {
    const { a, b, width } = this;
    let [products, squares] = [0, 0];
    await forEachStretch(a.length - 2 * width, (start, end) => {
      for (let at = width + start; at < width + end; at++) {
        const relief = this.reliefAt(at);
        products += relief * ((a[at] ?? 0) - (b[at] ?? 0));
        squares += relief * relief;
      }
    });
    this.extraSharpness = products / squares || 0;
  }

  /** The largest difference that sharpness does not explain, and the range of the levels. */
  measureSpot(left: number, top: number): { difference: number; contrast: number } {
    let difference = 0;
    let darkest = 255;
    let lightest = 0;
    for (let y = top; y < top + SPOT_EDGE_PX; y++) {
      for (let x = left; x < left + SPOT_EDGE_PX; x++) {
        const at = y * this.width + x;
        const a = this.a[at] ?? 0;
        const b = this.b[at] ?? 0;
        difference = Math.max(difference, Math.abs(a - b - this.extraSharpness * this.reliefAt(at)));
        darkest = Math.min(darkest, a, b);
        lightest = Math.max(lightest, a, b);
      }
    }
    return { difference, contrast: lightest - darkest };
  }

  /** How far a pixel stands out from its four neighbours, in both planes together. */
  private reliefAt(at: number): number {
    const around =
      this.sumAt(at - 1) + this.sumAt(at + 1) + this.sumAt(at - this.width) + this.sumAt(at + this.width);
    return 4 * this.sumAt(at) - around;
  }

  private sumAt(at: number): number {
    return (this.a[at] ?? 0) + (this.b[at] ?? 0);
  }
}
