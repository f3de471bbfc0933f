// Designs as sellers make them: ink on transparency, with black stored under the transparent pixels.

import { mkdir, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import sharp from "sharp";

export const BLACK_INK = "#000000";
export const WHITE_INK = "#ffffff";

export interface Design {
  name: string;
  /** The slogan's colour. */
  ink: string;
  /** The colours of a ring around the slogan and of a heart above it. */
  motif?: { ring: string; heart: string };
  /** Whether the ink reaches all four edges. If not, it leaves a fifth of the canvas free on every side. */
  fillsCanvas: boolean;
}

export interface DesignOptions {
  /** Capitals and spaces; each word gets a line. */
  slogan?: string;
  /** The side of the square canvas, in pixels. */
  width?: number;
}

const COLOURED = { ring: "#1d6fb8", heart: "#d81e2c" };

export const BLACK_LETTERING = design("black lettering", BLACK_INK);
export const WHITE_LETTERING = design("white lettering", WHITE_INK);
export const BLACK_BESIDE_MOTIF = design("black lettering beside a coloured motif", BLACK_INK, COLOURED);
export const WHITE_BESIDE_MOTIF = design("white lettering beside a coloured motif", WHITE_INK, COLOURED);
export const BLACK_AND_WHITE = design("black and white ink", WHITE_INK, {
  ring: BLACK_INK,
  heart: BLACK_INK,
});

/** For `it.each(DESIGNS)("… $name", …)`. */
export const DESIGNS: readonly Design[] = [
  BLACK_LETTERING,
  WHITE_LETTERING,
  BLACK_BESIDE_MOTIF,
  WHITE_BESIDE_MOTIF,
  BLACK_AND_WHITE,
].flatMap((small) => [small, { ...small, name: `${small.name}, to the edges`, fillsCanvas: true }]);

/** As a PNG. */
export function drawDesign(
  { ink, motif, fillsCanvas }: Design,
  { slogan = "BEST DAD EVER", width = 400 }: DesignOptions = {},
): Promise<Buffer> {
  const parts = motif
    ? `<circle cx="50" cy="50" r="47" fill="none" stroke="${motif.ring}" stroke-width="6"/>
       <path d="M50 36C28 22 40 6 50 17C60 6 72 22 50 36" fill="${motif.heart}"/>
       <svg x="23" y="40" width="54" height="42">${lettering(slogan, ink)}</svg>`
    : `<svg width="100" height="100">${lettering(slogan, ink)}</svg>`;
  const viewBox = fillsCanvas ? "0 0 100 100" : "-33 -33 166 166";
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${width}" viewBox="${viewBox}">${parts}</svg>`;
  return sharp(Buffer.from(svg)).png().toBuffer();
}

/** Writes `drawDesign` to a path that ends in ".png". */
export async function makeDesign(path: string, design: Design, options?: DesignOptions): Promise<string> {
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, await drawDesign(design, options));
  return path;
}

/** How many visible pixels of a picture have none of the design's colours. */
export async function strayPixels(picture: Buffer, { ink, motif }: Design): Promise<number> {
  const colours = [ink, ...Object.values(motif ?? {})].map((hex) => Buffer.from(hex.slice(1), "hex"));
  const pixels = await sharp(picture).raw().toBuffer();
  let count = 0;
  for (let at = 0; at < pixels.length; at += 4) {
    const isNear = (colour: Buffer) =>
      colour.every((level, channel) => Math.abs(level - pixels[at + channel]!) < 40);
    if (pixels[at + 3]! > 0 && !colours.some(isNear)) count++;
  }
  return count;
}

function design(name: string, ink: string, motif?: Design["motif"]): Design {
  return { name, ink, motif, fillsCanvas: false };
}

/** Strokes on a grid of 4 × 6, because installed fonts differ from one machine to the next. */
const LETTERS: Record<string, string> = {
  A: "M0 6V2L2 0 4 2V6M0 4H4",
  B: "M0 3H3L4 4.5 3 6H0V0H3L4 1.5 3 3",
  C: "M4 0H1L0 1V5L1 6H4",
  D: "M0 0H2L4 2V4L2 6H0Z",
  E: "M4 0H0V6H4M0 3H3",
  F: "M4 0H0V6M0 3H3",
  G: "M4 0H1L0 1V5L1 6H4V3H2",
  H: "M0 0V6M4 0V6M0 3H4",
  I: "M0 0H4M2 0V6M0 6H4",
  J: "M4 0V5L3 6H1L0 5",
  K: "M0 0V6M4 0 0 3 4 6",
  L: "M0 0V6H4",
  M: "M0 6V0L2 3 4 0V6",
  N: "M0 6V0L4 6V0",
  O: "M1 0H3L4 1V5L3 6H1L0 5V1Z",
  P: "M0 6V0H3L4 1.5 3 3H0",
  Q: "M1 0H3L4 1V4L2 6H1L0 5V1ZM2 4 4 6",
  R: "M0 6V0H3L4 1.5 3 3H0M2 3 4 6",
  S: "M4 0H1L0 1.5 1 3H3L4 4.5 3 6H0",
  T: "M0 0H4M2 0V6",
  U: "M0 0V5L1 6H3L4 5V0",
  V: "M0 0 2 6 4 0",
  W: "M0 0V6L2 3 4 6V0",
  X: "M0 0 4 6M4 0 0 6",
  Y: "M0 0 2 3 4 0M2 3V6",
  Z: "M0 0H4L0 6H4",
};

/** Centred lines, stretched to fill the element around them. */
function lettering(slogan: string, ink: string): string {
  const words = slogan.split(" ");
  const columns = Math.max(...words.map((word) => word.length));
  const letters = words.flatMap((word, row) =>
    [...word].map((letter, column) => {
      if (!LETTERS[letter]) throw new Error(`The kit cannot draw "${letter}"`);
      const left = 6 * column + 3 * (columns - word.length);
      return `<path transform="translate(${left} ${8 * row})" d="${LETTERS[letter]}"/>`;
    }),
  );
  return `<svg viewBox="-0.6 -0.6 ${6 * columns - 0.8} ${8 * words.length - 0.8}" preserveAspectRatio="none"
    fill="none" stroke="${ink}" stroke-width="1.2" stroke-linecap="square" stroke-linejoin="round">${letters.join("")}</svg>`;
}
