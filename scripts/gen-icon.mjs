// Turns build/icon.svg into the icon files of macOS and Windows. Both are plain containers of PNG files, so
// they can be written on any system. Run from the project folder whenever the drawing has changed.

import { existsSync, writeFileSync } from "node:fs";
import { resolve } from "node:path";
import sharp from "sharp";

/** @typedef {{ edge: number, png: Buffer }} IconImage */

const SOURCE = resolve("build/icon.svg");
const ICO_EDGES = [16, 24, 32, 48, 64, 128, 256];
/** The two smallest kinds are missing: the Finder garbles them as PNG, and scales their doubles instead. */
const ICNS_EDGES = { ic11: 32, ic12: 64, ic07: 128, ic13: 256, ic08: 256, ic14: 512, ic09: 512, ic10: 1024 };

if (!existsSync(SOURCE)) {
  console.error(`[gen-icon] 找不到 SVG: ${SOURCE}`);
  process.exit(1);
}

console.log("[gen-icon] 渲染 SVG → macOS iconset 各尺寸…");
const icnsEntries = [];
for (const [kind, edge] of Object.entries(ICNS_EDGES)) icnsEntries.push(icnsBox(kind, await renderPng(edge)));
save("build/icon.icns", icnsBox("icns", Buffer.concat(icnsEntries)));

console.log("[gen-icon] 渲染 SVG → Windows ico 各尺寸…");
const icoImages = [];
for (const edge of ICO_EDGES) icoImages.push({ edge, png: await renderPng(edge) });
save("build/icon.ico", buildIco(icoImages));

/** @param {number} edge */
async function renderPng(edge) {
  const png = await sharp(SOURCE, { density: 384 })
    .resize(edge, edge, { fit: "contain", background: { r: 0, g: 0, b: 0, alpha: 0 } })
    .png()
    .toBuffer();
  console.log(`  ✓ ${edge}x${edge}`);
  return png;
}

/**
 * @param {string} kind
 * @param {Buffer} content
 */
function icnsBox(kind, content) {
  const head = Buffer.alloc(8);
  head.write(kind);
  head.writeUInt32BE(head.length + content.length, 4);
  return Buffer.concat([head, content]);
}

/** @param {IconImage[]} images */
function buildIco(images) {
  const head = Buffer.alloc(6);
  head.writeUInt16LE(1, 2); // An icon, not a cursor
  head.writeUInt16LE(images.length, 4);

  let offset = head.length + 16 * images.length;
  const entries = images.map(({ edge, png }) => {
    const entry = Buffer.alloc(16).fill(edge < 256 ? edge : 0, 0, 2);
    entry.writeUInt16LE(1, 4); // Planes
    entry.writeUInt16LE(32, 6); // Bits per pixel
    entry.writeUInt32LE(png.length, 8);
    entry.writeUInt32LE(offset, 12);
    offset += png.length;
    return entry;
  });
  return Buffer.concat([head, ...entries, ...images.map(({ png }) => png)]);
}

/**
 * @param {string} path
 * @param {Buffer} content
 */
function save(path, content) {
  writeFileSync(path, content);
  console.log(`[gen-icon] ✓ 已生成: ${resolve(path)}`);
}
