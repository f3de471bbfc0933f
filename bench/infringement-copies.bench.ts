// What a check without a model makes of a shop whose designs have one style: lettering on transparency.
import { join } from "node:path";
import { seededRandom } from "@kit/images";
import { check, importPackage, useRiskLibrary } from "@kit/risk";
import { makeRiskPackage } from "@kit/risk-package";
import { installTestShell } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { drawSvg } from "@main/lib/sharp";
import type { Region } from "sharp";
import { numbersBelow } from "./designs";
import { heading, report } from "./tools";

/**
 * The slogans are drawn in one row of 130: indexes 0 to 29 go into the risk library, 30 to 129
 * stay out of it.
 */
const VIOLATION_COUNT = 30;
const OTHER_COUNT = 100;

installTestShell();
useRiskLibrary();
const folder = tempDir();

const slogans = await Promise.all(numbersBelow(VIOLATION_COUNT + OTHER_COUNT).map(drawSlogan));
const violations = slogans.slice(0, VIOLATION_COUNT);
// The title is the slogan's index. It is the link by which a finding is later matched to its copy.
await importPackage(makeRiskPackage(violations.map((picture, index) => ({ picture, title: `${index}` }))));

heading(`Infringement without a model: ${VIOLATION_COUNT} of a lettering shop's slogans in the risk library`);
/**
 * None of these slogans is in the library, so a finding here is a false alarm.
 */
const others = await check(slogans.slice(VIOLATION_COUNT));
const calledCopies = others.items.filter(({ findings }) => findings.length > 0);
report("other slogans called copies", `${calledCopies.length} of ${OTHER_COUNT}`, "aim: at most 2");

const copies = await check(await Promise.all(numbersBelow(VIOLATION_COUNT).map(drawCopy)));
/**
 * Copy 7 counts as found when one of its findings names entry 7; a hit on some other slogan does
 * not count. This relies on the results coming back in the order of the paths.
 */
const found = copies.items.filter(({ findings }, index) =>
  findings.some(({ entryTitle }) => entryTitle === `${index}`),
);
report("copies with other margins found", `${found.length} of ${VIOLATION_COUNT}`, "aim: at least 28");

function drawSlogan(index: number): Promise<string> {
  return draw(index, "slogan", { left: 0, top: 0, width: 1000, height: 900 });
}

/**
 * Draws the same words as the slogan of that index on a larger canvas. For index 8, left is 117
 * and top is 288, so the view starts at -117, -288 and ends at 1150, 950: more space on every
 * side, and unevenly. As 7 and 11 share no factor, the pair of margins repeats only after 77
 * indexes, so the 30 copies differ.
 */
function drawCopy(index: number): Promise<string> {
  const [left, top] = [100 + 17 * (index % 7), 40 + 31 * (index % 11)];
  return draw(index, "copy", { left: -left, top: -top, width: left + 1150, height: top + 950 });
}

/** Three words of any letters, one under the other. They are about as long, which makes slogans most alike. */
async function draw(index: number, name: string, { left, top, width, height }: Region): Promise<string> {
  // The seed depends on the index alone, not on the name or the margins. That is why a copy
  // carries the words of its slogan; a further draw made for just one of them would break this.
  const random = seededRandom(index + 1);
  // The fraction is cut off, which gives codes 65 to 90, the letters A to Z. The length of a word
  // is cut in the same way, to 5, 6 or 7 letters.
  const letter = () => String.fromCharCode(65 + random() * 26);
  const word = () => Array.from({ length: 5 + random() * 3 }, letter).join("");
  const lines = [270, 470, 670].map((y) => `<text x="500" y="${y}">${word()}</text>`);

  // The name keeps a slogan and its copy apart, as both have the same index and folder.
  const path = join(folder, `${name}-${index}.png`);
  const svg = `
    <svg xmlns="http://www.w3.org/2000/svg" viewBox="${left} ${top} ${width} ${height}" width="${width}"
      font-family="sans-serif" font-weight="bold" font-size="140" text-anchor="middle">${lines.join("")}</svg>`;
  await drawSvg(svg).toFile(path);
  return path;
}
