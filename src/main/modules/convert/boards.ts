import { isRootPresent, libraryService } from "@main/services/library";
import { logWarn } from "@main/services/logger";
import { exactProxySize, proxyService } from "@main/services/proxy";
import { runWorkerPool } from "@main/services/task";
import { errorCode, errorMessage } from "@shared/errors";
import type { BoardItem, ConvertSession, PixelSize, ScannedFile } from "@shared/types";
import { genId } from "./ids";

const CONCURRENCY = 8;

type Boards = Pick<ConvertSession, "items" | "skipped">;

/** One board for each image, in the order of the images. One that cannot be loaded is skipped. */
export async function buildBoards(images: readonly ScannedFile[], target: PixelSize): Promise<Boards> {
  const proxyRoot = await resolveProxyRoot();
  const skipped: Boards["skipped"] = [];
  const boards = await runWorkerPool<ScannedFile, BoardItem | null>(
    CONCURRENCY,
    images,
    (image) => buildBoard(image, target, proxyRoot),
    ({ filename }, _index, error) => {
      // The disk takes no previews, be the pictures as good as they may.
      if (errorCode(error) === "E_FS_LOCKED") throw error;
      const message = errorMessage(error);
      logWarn("MAIN", `[convert:start-session] 跳过损坏文件 ${filename}: ${message}`);
      const isTooLarge = errorCode(error) === "E_IMAGE_TOO_LARGE";
      const isWorded = isTooLarge || errorCode(error) === "E_PROXY_DECODE_FAILED";
      skipped.push({ filename, reason: isWorded ? message : `读取失败：${message}`, isTooLarge });
      return null;
    },
  );
  return { items: boards.filter((board) => board !== null), skipped };
}

/** The board needs no library, and must not start a second one while the library's drive is unplugged. */
async function resolveProxyRoot(): Promise<string> {
  const hasLibrary = libraryService.isConfigured() && (await isRootPresent(libraryService.root()));
  return hasLibrary ? libraryService.root() : proxyService.fallbackProxyRoot();
}

/** The image is centred and just covers the canvas. */
async function buildBoard(image: ScannedFile, target: PixelSize, proxyRoot: string): Promise<BoardItem> {
  const proxyPath = await proxyService.ensureForBoard(proxyRoot, image.path);
  const { proxyWidth, proxyHeight } = await exactProxySize(image.path);
  const scale = Math.max(target.width / proxyWidth, target.height / proxyHeight);
  return {
    id: genId(),
    srcPath: image.path,
    proxyPath,
    name: image.filename,
    proxyWidth,
    proxyHeight,
    offsetX: 0,
    offsetY: 0,
    scaleX: scale,
    scaleY: scale,
    baseScaleX: scale,
    baseScaleY: scale,
    rotation: 0,
    flipX: false,
    flipY: false,
  };
}
