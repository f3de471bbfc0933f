// Prints such as a seller would keep, all drawn for this purpose.

import {
  around,
  at,
  CREAM,
  circle,
  INK,
  line,
  mirrored,
  oval,
  scattered,
  script,
  shape,
  sparkle,
  times,
  words,
} from "./svg";

/**
 * A picture without its sheet: SVG fragments in the coordinates of a 400 × 400 square, and the
 * colour behind them. `draw` in library.ts adds the `svg` element and chooses the size in pixels,
 * so one design can become files of several sizes.
 */
export interface Design {
  /**
   * Not drawn as a shape, but flattened under whatever the parts leave transparent. It therefore
   * has to be a colour that sharp can parse.
   */
  background: string;
  /**
   * Painted in this order, each over the ones before it. One string may hold several elements,
   * because the helpers return markup that can be joined with `+`.
   */
  parts: string[];
}

/**
 * Takes the parts as separate arguments, so that lists such as the bands of the sunset can be
 * spread among single shapes.
 */
const on = (background: string, ...parts: string[]): Design => ({ background, parts });

/**
 * The highlight sits 3 to the right of the centre and 3 above it. Callers place two eyes instead
 * of mirroring one, so that both are lit from the same side: `eye(154, 172) + eye(246, 172)` puts
 * the highlights at x 157 and 249, while a mirror image would put the second at 243.
 */
const eye = (x: number, y: number) => circle(x, y, 10, INK) + circle(x + 3, y - 3, 3, "#fff");
/**
 * Drawn around the middle of the nose and then moved to x 200, the axis of `mirrored`. The mouth
 * is one stroke, which runs from the left corner to the middle, up to the nose, back down and out
 * to the right corner. With y at 208, the corners lie at 178 and 222 across and 228 down.
 */
const muzzle = (y: number) =>
  at(200, y, [oval(0, 0, 13, 9, INK), line("M-22 20Q-8 30 0 14V4V14Q8 30 22 20", INK, 4)]);
/**
 * Drawn around the origin, so it needs `at` or `scattered` to bring it onto the sheet. The ten
 * petals stand 36 degrees apart and reach from 8 to 38 units out; the heart, with a radius of 11,
 * covers their inner ends. At a scale of 2.1 the flower is about 80 units in radius.
 */
const flower = (petal: string, heart: string) =>
  around(10, oval(0, -23, 8, 15, petal)) + circle(0, 0, 11, heart);
/**
 * The origin lies where the trunk meets the lowest branches: the tree rises 60 above it and the
 * trunk goes 12 below. The forest pattern moves it down by 22, which brings its middle close to
 * the origin, so that `scattered` turns it nearly in place.
 */
const pine = (fill: string) => shape("M0-60 20-28H10L28 0H5V12H-5V0H-28L-10-28H-20Z", fill);
const SUNSET = ["#ffd166", "#fca94f", "#f77f4f", "#ef5b5b", "#c9427a"];

/**
 * The keys are more than titles: `drawFolder` makes them file names, by which `startSellersApp`
 * finds the imported images again. `satisfies` keeps the exact keys, so a misspelt name there is a
 * type error. Halves that meet at the axis are drawn to x 201, because the mirror image then
 * overlaps them and leaves no seam. Full rings end at x 199 instead of 200, since an SVG arc whose
 * ends coincide isn't drawn. In the sunset, the ring of width 112 and radius 180 covers from 124
 * to 236 around the sun and so cuts the bands to a disc.
 */
export const SHIRT_PRINTS = {
  柴犬: on(
    "#bfe3dd",
    mirrored(
      shape("M98 150Q88 70 112 52Q160 66 178 104Z", "#e8913a"),
      shape("M114 124Q108 88 118 76Q144 86 152 104Z", CREAM),
    ),
    oval(200, 185, 116, 100, "#e8913a"),
    mirrored(
      shape("M201 160Q180 196 140 192Q104 190 92 220Q120 286 201 286Z", CREAM),
      oval(160, 142, 12, 8, CREAM),
    ),
    eye(154, 172) + eye(246, 172),
    oval(200, 244, 13, 18, "#ef6f6c") + muzzle(208),
    words("GOOD BOY", 352, 46, "#1d5c56"),
  ),
  复古日落: on(
    "#1f2440",
    circle(200, 175, 125, "#ffd166"),
    ...SUNSET.map(
      (colour, band) =>
        shape(`M0 ${100 + band * 42}H400v44H0Z`, colour) +
        line(`M0 ${100 + band * 42}H400`, "#1f2440", 3 + band * 2),
    ),
    line("M200-5A180 180 0 1 1 199-5", "#1f2440", 112) + shape("M0 300H400V400H0Z", "#1f2440"),
    line("M226 304Q240 220 208 146", "#1f2440", 12),
    at(208, 146, [
      times(6, (leaf) => at(0, 0, [shape("M0 0Q36-30 76 8Q38-6 0 6Z", "#1f2440")], 1, 28 - leaf * 48)),
    ]),
    script("Endless Summer", 352, 44, "#ffd166"),
  ),
  雏菊: on(
    "#f4b942",
    line("M200 290Q206 220 200 140M200 290Q150 260 108 206M200 290Q256 260 296 212", "#3f6b3f", 7),
    at(200, 128, [flower("#fff", "#d9632b")], 2.1),
    at(102, 206, [flower("#fff", "#d9632b")], 1.15) + at(300, 212, [flower("#fff", "#d9632b")], 1.15),
    script("Grow Wild", 350, 56, "#4a3218"),
  ),
  黑猫: on(
    "#f6c9c4",
    mirrored(shape("M96 170 100 56 184 112Z", INK), shape("M114 130 115 86 150 110Z", "#ef8f94")),
    oval(200, 192, 114, 94, INK),
    mirrored(
      oval(154, 184, 25, 22, "#ffd166"),
      oval(156, 184, 7, 18, INK),
      line("M132 224 56 212M132 236 60 250", CREAM, 3),
    ),
    shape("M188 216H212L200 230Z", "#ef8f94") + line("M180 244Q194 250 200 232Q206 250 220 244", CREAM, 3),
    words("NOT TODAY", 352, 44, INK),
  ),
  山野露营: on(
    "#28503f",
    circle(200, 176, 130, "#f3d9a4") + circle(262, 118, 26, "#e2703a"),
    shape("M84 236 170 96 224 184 254 150 316 236A130 130 0 0 1 84 236", "#5d8a72"),
    shape("M170 96 198 142 180 134 170 150 158 134 142 142Z", "#fff"),
    at(128, 258, [pine("#1b382c")]) + at(274, 258, [pine("#1b382c")]),
    shape("M156 282 200 212 244 282Z", "#e2703a") + shape("M186 282 200 244 214 282Z", INK),
    line("M200 42A134 134 0 1 1 199 42", CREAM, 6),
    words("GO OUTSIDE", 360, 40, CREAM),
  ),
  彩虹: on(
    "#fbf0df",
    ...["#c8553d", "#ee9b4f", "#f2c96b", "#7fa99b"].map((colour, band) => {
      // The radii are 130, 99, 68 and 37. Steps of 31 under a stroke of 24 leave 7 units of
      // background between the arches.
      const radius = 130 - band * 31;
      // Up the left leg, over a half circle and down the right leg. The outermost arch starts at x
      // 70, turns at y 210, peaks at y 80 and comes down at x 330.
      return line(`M${200 - radius} 256V210a${radius} ${radius} 0 0 1 ${2 * radius} 0V256`, colour, 24);
    }),
    sparkle(66, 84, 1.2, "#ee9b4f") + sparkle(340, 96, 0.9, "#7fa99b"),
    script("be kind", 346, 68, "#8a4b38"),
  ),
  鲸鱼: on(
    "#d6ecf7",
    shape(
      "M62 204Q62 124 156 124Q226 124 262 190Q292 210 300 164Q270 150 272 116Q304 120 316 142Q332 122 360 126Q358 160 328 168Q322 278 170 278Q62 278 62 204",
      "#2b6ca3",
    ),
    shape("M66 228Q160 250 262 262Q226 278 170 278Q84 278 66 228", "#fff"),
    eye(126, 200) + oval(146, 220, 12, 7, "#f59fa3"),
    line("M150 108V76Q142 50 118 64M150 76Q160 48 184 62", "#5bb4e0", 8),
    words("STAY SALTY", 346, 42, "#174a73"),
  ),
  星球: on(
    "#3b2a66",
    times(14, (star) =>
      sparkle(30 + ((star * 131) % 345), 30 + ((star * 83) % 260), 0.4 + (star % 3) * 0.25, "#ffe9a8"),
    ),
    at(
      200,
      172,
      [
        line("M-150 0A150 36 0 0 1 150 0", "#7fe0d2", 12),
        circle(0, 0, 88, "#ff9770") + line("M-66-44Q0-26 66-44M-78-10Q0 10 78-10", "#ffc59e", 11),
        line("M-150 0A150 36 0 0 0 150 0", "#7fe0d2", 12),
      ],
      1,
      -18,
    ),
    words("NEED SPACE", 350, 42, "#fff"),
  ),
  蘑菇: on(
    "#cdd9b5",
    shape("M172 170H228L242 276Q200 300 158 276Z", CREAM),
    shape("M78 176Q92 52 200 52Q308 52 322 176Q200 216 78 176", "#cf4436"),
    mirrored(
      circle(128, 150, 17, CREAM),
      circle(166, 96, 14, CREAM),
      circle(182, 236, 5, INK),
      line("M130 288Q126 256 108 244M110 290Q100 272 84 270", "#55733f", 6),
    ),
    circle(200, 152, 21, CREAM) + line("M191 252Q200 260 209 252", INK, 3),
    script("Forest Club", 352, 52, "#3d552e"),
  ),
  咖啡: on(
    "#6b4332",
    line("M274 174Q334 170 326 210Q318 242 262 240", CREAM, 15),
    shape("M104 150H284Q284 280 194 280Q104 280 104 150", CREAM) +
      oval(194, 150, 90, 17, CREAM) +
      oval(194, 151, 78, 11, "#3a2119"),
    shape("M194 246Q150 216 170 198Q186 188 194 206Q202 188 218 198Q238 216 194 246", "#e2703a"),
    times(3, (wisp) => line(`M${158 + wisp * 36} 116q-16-18 0-34t0-34`, "#d9b08c", 7)) +
      line("M96 292H292", "#d9b08c", 9),
    script("but first, coffee", 354, 44, CREAM),
  ),
  熊猫: on(
    "#8fcf9f",
    mirrored(circle(112, 100, 38, INK)),
    oval(200, 182, 118, 102, "#fff"),
    mirrored(
      at(152, 178, [oval(0, 0, 25, 34, INK)], 1, 28),
      line("M144 176Q155 186 166 176", "#fff", 4),
      oval(120, 222, 16, 10, "#f9c0c0"),
    ),
    muzzle(216),
    words("NAP TIME", 350, 48, "#1e4d2f"),
  ),
  笑脸花: on(
    "#8f7bd8",
    at(200, 170, [around(9, circle(0, -94, 37, "#ffd9ec")), circle(0, 0, 80, "#ffd43b")]),
    mirrored(oval(174, 152, 9, 17, INK)) + line("M154 188Q200 240 246 188", INK, 8),
    words("GOOD VIBES", 358, 44, "#fff"),
  ),
  狐狸: on(
    "#17505e",
    mirrored(shape("M92 170 94 50 180 112Z", "#f0752f"), shape("M110 126 110 82 146 110Z", INK)),
    mirrored(
      shape("M201 98Q100 98 66 208L201 288Z", "#f0752f"),
      shape("M66 208Q176 170 201 288Q120 270 66 208", CREAM),
      line("M132 222Q146 236 162 228", INK),
    ),
    circle(200, 282, 14, INK),
    script("Stay Clever", 356, 52, CREAM),
  ),
  樱桃: on(
    "#ffe3ea",
    line("M140 190Q160 110 222 62Q226 140 262 196", "#4f7d3a", 7) +
      shape("M222 62Q280 30 318 84Q258 108 222 62", "#5f9b47"),
    circle(136, 228, 58, "#d62839") + circle(264, 236, 58, "#b81d33"),
    line("M102 220Q106 196 126 192M230 228Q234 204 254 200", "#ffd0d6", 8),
    script("so sweet", 358, 60, "#b81d33"),
  ),
  仙人掌: on(
    "#f7a873",
    circle(200, 166, 122, "#ffe2b0"),
    line("M200 270V96", "#2f7d5b", 52) +
      line("M134 140V170Q134 206 190 206M266 116V146Q266 180 210 180", "#2f7d5b", 32),
    line("M191 104V250M209 104V250", "#6bb58c", 3) + at(214, 72, [flower("#ef476f", "#ffd166")], 0.55),
    shape("M150 252H250L238 308H162Z", "#b5482d"),
    words("FREE HUGS", 362, 42, "#5e2616"),
  ),
  蝴蝶: on(
    "#20232a",
    mirrored(
      shape("M196 170Q140 40 62 66Q40 170 196 184Z", "#ff9f45"),
      shape("M196 186Q70 180 96 270Q170 306 196 196Z", "#ef5d8f"),
      circle(106, 112, 19, CREAM) + circle(148, 148, 9, CREAM) + circle(134, 242, 14, CREAM),
      line("M198 126Q192 86 172 72", CREAM, 4),
    ),
    line("M200 130V240", CREAM, 15),
    script("Let it go", 354, 56, "#ffd9a0"),
  ),
  牛油果: on(
    "#fff1b8",
    shape(
      "M200 40Q250 40 264 118Q304 170 300 212Q292 298 200 298Q108 298 100 212Q96 170 136 118Q150 40 200 40",
      "#3f7030",
    ),
    shape(
      "M200 56Q238 56 250 124Q288 174 284 212Q278 282 200 282Q122 282 116 212Q112 174 150 124Q162 56 200 56",
      "#c9e27b",
    ),
    circle(200, 216, 44, "#8b5330") + line("M174 208Q178 190 194 188", "#c58b5e", 6),
    eye(176, 126) + eye(224, 126) + line("M190 144Q200 154 210 144", INK, 4),
    words("HOLY GUAC", 356, 44, "#3f7030"),
  ),
  小幽灵: on(
    "#f2762e",
    shape(
      "M110 280V150Q110 54 200 54Q290 54 290 150V280q-22 26-45 0q-22-26-45 0q-22 26-45 0q-22-26-45 0",
      "#fff",
    ),
    mirrored(oval(168, 148, 12, 18, INK), oval(146, 180, 14, 8, "#ffc2b0"), sparkle(62, 110, 1.3, "#ffe08a")),
    oval(200, 190, 12, 16, INK),
    words("BOO CREW", 356, 48, INK),
  ),
} satisfies Record<string, Design>;

/**
 * The motifs are drawn around the origin, because `scattered` moves and turns them. Where a motif
 * depends on the index, the seven columns matter: as seven is odd, trees and sparkles alternate
 * down the columns as well as along the rows. The waves are laid out without `scattered`: thirteen
 * bands from y -16 to 416, each from x -40 to 440, so that they run past every edge of the sheet,
 * and band 5 starts again with the first of the five colours. As with the shirts, the keys become
 * file names, and take.ts writes them into its product table.
 */
export const PATTERNS = {
  柠檬: on(
    "#bfe0ee",
    scattered(
      104,
      () =>
        shape("M8-22Q24-50 48-38Q36-14 8-22", "#4f8f4a") +
        oval(0, 0, 32, 24, "#ffd93b") +
        oval(0, 0, 39, 7, "#ffd93b"),
    ),
  ),
  碎花: on(
    "#2f4a6d",
    scattered(88, (index) => flower(index % 3 ? CREAM : "#f5a3a3", "#f4b942")),
  ),
  西瓜: on(
    "#fff0e6",
    scattered(
      100,
      () =>
        shape("M-40-14A40 40 0 0 0 40-14Z", "#3f9b5b") +
        shape("M-33-14A33 33 0 0 0 33-14Z", "#f4606c") +
        times(3, (pip) => oval(pip * 15 - 15, 0, 2, 4, INK)),
    ),
  ),
  松林: on(
    "#a8352f",
    scattered(96, (index) => (index % 2 ? at(0, 22, [pine(CREAM)]) : sparkle(0, 0, 1.4, "#f2c96b"))),
  ),
  爪印: on(
    "#e9cfa9",
    scattered(
      92,
      () =>
        oval(0, 10, 19, 15, "#6b4332") +
        times(4, (toe) => at(0, 8, [oval(0, -29, 7, 10, "#6b4332")], 1, toe * 36 - 54)),
    ),
  ),
  波浪: on(
    "#fbf0df",
    times(13, (band) =>
      line(`M-40 ${band * 36 - 16}q60-56 120 0t120 0 120 0 120 0`, SUNSET[band % SUNSET.length]!, 22),
    ),
  ),
} satisfies Record<string, Design>;
