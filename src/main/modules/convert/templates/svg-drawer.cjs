// The process of `drawUploadedSvg`. It is started from this file's text, so it is plain JavaScript and requires
// nothing of the application. The SVG comes as text: without a place on the disk, it cannot draw the files there.
const { buffer } = require("node:stream/consumers");

const { sharpPath, width, height, orphanLimitMs } = JSON.parse(process.argv[1] ?? "");
/** @type {typeof import("sharp")} */
const sharp = require(sharpPath);

// For when the application has crashed meanwhile. An orderly exit would wait for the drawing.
setTimeout(() => process.kill(process.pid, "SIGKILL"), orphanLimitMs).unref();

buffer(process.stdin)
  .then((svg) => sharp(svg).resize(width, height, { fit: "fill" }).png({ compressionLevel: 1 }).toBuffer())
  .then((png) => process.stdout.write(png));
