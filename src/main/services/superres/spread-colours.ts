import type { Raster } from "@main/lib/raster";
import { forEachStretch } from "@main/lib/time-slice";

/** The colour of a fainter pixel is left over from rounding, or from the background of a cut-out. */
const MIN_VISIBLE_ALPHA = 8;
const UNREACHED = 0xffff;

/**
 * The picture without alpha, as a model or a service should see it: every transparent pixel has the colour of
 * the nearest visible one. What is stored there, black as a rule, would be enlarged with the ink, and the soft
 * edge of the enlarged alpha would uncover it as a rim.
 */
export async function spreadColours(picture: Raster): Promise<Raster> {
  if (picture.channels !== 4) return picture;
  const { data: pixels, width, height } = picture;
  const area = width * height;
  const colours = new Uint8Array(area * 3);
  /** In steps along rows and columns, to the visible pixel whose colour this one has. */
  const distances = new Uint16Array(area);

  function takeIfNearer(index: number, neighbour: number): void {
    const distance = (distances[neighbour] ?? UNREACHED) + 1;
    if (distance >= (distances[index] ?? 0)) return;
    distances[index] = distance;
    copyColour(colours, neighbour * 3, colours, index * 3);
  }

  // The first pass carries colours down and to the right, the second one up and to the left.
  await forEachStretch(area, (start, end) => {
    for (let index = start; index < end; index++) {
      copyColour(pixels, index * 4, colours, index * 3);
      if ((pixels[index * 4 + 3] ?? 0) >= MIN_VISIBLE_ALPHA) continue;
      distances[index] = UNREACHED;
      if (index % width > 0) takeIfNearer(index, index - 1);
      if (index >= width) takeIfNearer(index, index - width);
    }
  });
  await forEachStretch(area, (start, end) => {
    for (let index = area - 1 - start; index >= area - end; index--) {
      if (index % width < width - 1) takeIfNearer(index, index + 1);
      if (index + width < area) takeIfNearer(index, index + width);
    }
  });
  return { data: colours, width, height, channels: 3 };
}

function copyColour(source: Uint8Array, from: number, target: Uint8Array, to: number): void {
  target[to] = source[from] ?? 0;
  target[to + 1] = source[from + 1] ?? 0;
  target[to + 2] = source[from + 2] ?? 0;
}
