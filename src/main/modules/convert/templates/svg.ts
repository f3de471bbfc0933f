// A few lines of SVG can take days to draw, and neither libvips' own time limit nor the end of a thread breaks
// that off. So an uploaded one is drawn by a process that can be killed.

import { execFile } from "node:child_process";
import { createRequire } from "node:module";
import { AppError } from "@shared/errors";
import type { PixelSize } from "@shared/types";
import drawerSource from "./svg-drawer.cjs?raw";

const TIME_LIMIT_MS = 15_000;

/** A PNG of exactly that size. Whatever the outcome, the process has ended by then. */
export function drawUploadedSvg(svg: Buffer, { width, height }: PixelSize): Promise<Buffer> {
  const sharpPath = createRequire(import.meta.url).resolve("sharp");
  const job = JSON.stringify({ sharpPath, width, height, orphanLimitMs: 2 * TIME_LIMIT_MS });
  const args = ["--input-type=commonjs", "-e", drawerSource, job];
  const options = { encoding: "buffer", maxBuffer: Infinity, windowsHide: true } as const;

  return new Promise((resolve, reject) => {
    const drawer = execFile(process.execPath, args, options, (error, png) => {
      clearTimeout(timer);
      process.off("exit", kill);
      if (!error) return resolve(png);
      const message = drawer.killed
        ? `SVG 过于复杂，${TIME_LIMIT_MS / 1000} 秒内未能画完：请简化后重试，或改用 PNG 模板`
        : "无法绘制这个 SVG：请检查文件是否完好，或改用 PNG 模板";
      reject(new AppError("E_TEMPLATE_BAD_FORMAT", message));
    });
    const kill = () => drawer.kill("SIGKILL");
    const timer = setTimeout(kill, TIME_LIMIT_MS);
    process.on("exit", kill);
    // A process that ends before it has read everything is reported above.
    drawer.stdin?.on("error", () => {}).end(svg);
  });
}
