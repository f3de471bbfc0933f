// What the designs are drawn with, on a sheet of 400 × 400.

export const INK = "#33272a";
export const CREAM = "#fff4dc";

export const circle = (x: number, y: number, r: number, fill: string) => oval(x, y, r, r, fill);

export const oval = (x: number, y: number, rx: number, ry: number, fill: string) =>
  `<ellipse cx="${x}" cy="${y}" rx="${rx}" ry="${ry}" fill="${fill}"/>`;

export const shape = (d: string, fill: string) => `<path d="${d}" fill="${fill}"/>`;

export const line = (d: string, colour: string, width = 5) =>
  `<path d="${d}" fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;

/**
 * SVG applies these from right to left: the parts are scaled, then turned around their own origin,
 * then moved. So x and y are in units of the surrounding sheet whatever the scale, while stroke
 * widths grow with it.
 */
export const at = (x: number, y: number, parts: string[], scale = 1, degrees = 0) =>
  `<g transform="translate(${x} ${y}) rotate(${degrees}) scale(${scale})">${parts.join("")}</g>`;

/** The left half, and its mirror image. */
export const mirrored = (...parts: string[]) =>
  `${parts.join("")}<g transform="matrix(-1 0 0 1 400 0)">${parts.join("")}</g>`;

export const times = (count: number, draw: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => draw(index)).join("");

/**
 * Turns the part around the origin, so it has to be drawn away from it to form a ring. Nine parts
 * stand 40 degrees apart.
 */
export const around = (count: number, part: string) =>
  times(count, (index) => at(0, 0, [part], 1, (360 * index) / count));

/** An all-over print: rows that are offset like bricks, each motif turned a little differently. */
export const scattered = (step: number, motif: (index: number) => string) =>
  times(49, (index) => {
    // Seven rows of seven. Index 8 is row 1, column 1, which at a step of 100 lies at x 150 and y
    // 105. Even the smallest step in use, 88, carries the last column to 528 and the last row to
    // about 469, beyond the sheet.
    const [row, column] = [Math.floor(index / 7), index % 7];
    // The angle runs from -45 to 44 and depends on the index alone, so each run draws the same
    // print: -45, 22 and -1 for the first three.
    return at(
      (column + (row % 2) / 2) * step,
      row * step * 0.85 + 20,
      [motif(index)],
      1,
      ((index * 67) % 90) - 45,
    );
  });

export const sparkle = (x: number, y: number, scale: number, fill: string) =>
  at(x, y, [shape("M0-14Q2-2 14 0Q2 2 0 14Q-2 2-14 0Q-2-2 0-14", fill)], scale);

export const words = (text: string, y: number, size: number, fill: string) =>
  lettering(text, y, size, fill, `font-family="Arial, Liberation Sans, sans-serif" letter-spacing="2"`);

export const script = (text: string, y: number, size: number, fill: string) =>
  lettering(text, y, size, fill, `font-family="Georgia, Liberation Serif, serif" font-style="italic"`);

/**
 * Centred on x 200, with y as the baseline. The text goes in as markup, so it mustn't contain `&`
 * or `<`.
 */
const lettering = (text: string, y: number, size: number, fill: string, font: string) =>
  `<text x="200" y="${y}" text-anchor="middle" font-weight="bold" font-size="${size}" fill="${fill}" ${font}>${text}</text>`;
