// A model looks for one subject, and takes much of a design for background: a clock's face, the slogan under
// a motif. A design on transparency has its real holes already, which tells what cannot be background.
import type { Raster } from "@main/lib/raster";
import { forEachStretch, TimeSlice } from "@main/lib/time-slice";

/** From here on the mask keeps a pixel, and the step to wholly kept cannot be seen. */
const KEPT_FROM_ALPHA = 224;
/** Of the picture's area. A piece that holds a subject and its background is larger. */
const MAX_LOOSE_SHARE = 0.1;
const STEPS_PER_STRETCH = 16 * 1024;

/** The mask with all kept that cannot be reached from the picture's edge without crossing what it keeps. */
export async function keepEnclosedInk(alpha: Raster): Promise<Raster> {
  const { data: given, width } = alpha;
  const flood = new Flood(alpha, (index) => (given[index] ?? 0) < KEPT_FROM_ALPHA);
  for (let x = 0; x < width; x++) flood.enter(x).enter(given.length - width + x);
  for (let start = 0; start < given.length; start += width) flood.enter(start).enter(start + width - 1);

  const data = new Uint8Array(given.length).fill(255);
  const outside = await flood.spread();
  await forEachStretch(outside.length, (start, end) => {
    for (const index of outside.subarray(start, end)) data[index] = given[index] ?? 0;
  });
  return { ...alpha, data };
}

/** Makes the mask keep each small piece of the RGBA picture that transparency surrounds, such as a letter. */
export async function keepLooseInk({ data: alpha }: Raster, picture: Raster): Promise<void> {
  const flood = new Flood(picture, (index) => picture.data[index * 4 + 3] !== 0);
  const slice = new TimeSlice();
  for (let start = 0; start < alpha.length; start += picture.width) {
    for (let index = start; index < start + picture.width; index++) {
      if (alpha[index] === 255 || !flood.canEnter(index)) continue;
      const piece = await flood.enter(index).spread();
      if (piece.length <= alpha.length * MAX_LOOSE_SHARE) for (const at of piece) alpha[at] = 255;
    }
    await slice.yieldIfSpent();
  }
}

/** Spreads along rows and columns over the open pixels, and enters none twice. */
class Flood {
  private readonly width: number;
  private readonly entered: Uint8Array;
  private readonly queue: Uint32Array;
  private readonly slice = new TimeSlice();
  private queued = 0;

  constructor(
    { width, height }: Raster,
    private readonly isOpen: (index: number) => boolean,
  ) {
    this.width = width;
    this.entered = new Uint8Array(width * height);
    this.queue = new Uint32Array(width * height);
  }

  canEnter(index: number): boolean {
    return this.entered[index] === 0 && this.isOpen(index);
  }

  enter(index: number): this {
    if (!this.canEnter(index)) return this;
    this.entered[index] = 1;
    this.queue[this.queued++] = index;
    return this;
  }

  /** The pixels entered since the last call, and all that adjoin them. The list holds until the next `enter`. */
  async spread(): Promise<Uint32Array> {
    for (let place = 0; place < this.queued; place++) {
      this.enterAround(this.queue[place] ?? 0);
      if (place % STEPS_PER_STRETCH === STEPS_PER_STRETCH - 1) await this.slice.yieldIfSpent();
    }
    const reached = this.queue.subarray(0, this.queued);
    this.queued = 0;
    return reached;
  }

  private enterAround(index: number): void {
    const { width } = this;
    const x = index % width;
    if (x > 0) this.enter(index - 1);
    if (x < width - 1) this.enter(index + 1);
    if (index >= width) this.enter(index - width);
    if (index + width < this.entered.length) this.enter(index + width);
  }
}
