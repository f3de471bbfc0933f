/*
 * Removes the background from a list of board images and writes two PNG files for each: the full
 * cut-out and a smaller proxy made from it. The images are handled one after the other in a folder
 * created for this request. The results keep the order of the input, and a failure becomes an
 * entry with its message, whereas a missing model ends the whole request.
 */
import { join } from "node:path";
import { writeFileAtomically } from "@main/lib/files";
import { uprightWithin } from "@main/lib/sharp";
import { readInput } from "@main/modules/batch";
import { describeError, logError } from "@main/services/logger";
import { exactProxySize } from "@main/services/proxy";
import { removeBgService } from "@main/services/removebg";
import { PROXY } from "@shared/constants";
import { AppError } from "@shared/errors";
import { sanitizeFilename } from "@shared/filename";
import type { IpcData } from "@shared/ipc";
import { withoutExtension } from "@shared/output-names";
import type { RemoveBgTune } from "@shared/types";
import { createCutoutDir } from "./folders";

type BoardCutouts = IpcData<"removebg:cutout">;

const BOARD_TUNE: RemoveBgTune = {
  alphaCutoff: 0,
  featherPx: 0.5,
  background: { kind: "transparent" },
  format: "png",
};

const MAX_BASE_LENGTH = 60;

/** Gives each board a new source and a new proxy. One that fails does not stop the others. */
export async function cutOutBoards(items: readonly { path: string; name: string }[]): Promise<BoardCutouts> {
  const { available, reason = "" } = removeBgService.getCapability();
  if (!available) throw new AppError("E_MODEL", reason);
  // Comes after the capability check, so a request that cannot run leaves no empty folder behind.
  const dir = await createCutoutDir();

  const results: BoardCutouts = [];
  for (const [index, { path, name }] of items.entries()) {
    // What is added could make a name too long for the disk.
    const base = withoutExtension(name).slice(0, MAX_BASE_LENGTH) || `img-${index}`;
    // The index keeps boards of the same name apart: two called shirt.png become 0-shirt and
    // 1-shirt, so neither overwrites the other.
    const stem = sanitizeFilename(`${index}-${base}`);
    try {
      results.push({ name, ok: true, ...(await writeCutout(path, join(dir, stem))) });
    } catch (error) {
      const { message, stack } = describeError(error);
      logError("MAIN", `[removebg] 抠图失败 ${name}: ${message}`, stack);
      results.push({ name, ok: false, error: message });
    }
  }
  return results;
}

async function writeCutout(source: string, pathStem: string) {
  const { bytes } = await removeBgService.processBuffer(await readInput(source), BOARD_TUNE);

  const [srcPath, proxyPath] = [`${pathStem}-cutout.png`, `${pathStem}-proxy.png`];
  // Has to be finished first, since the proxy and its size are both taken from this file.
  await writeFileAtomically(srcPath, bytes);
  // The size of the board's own proxies, so that its transform stays valid.
  const proxy = await uprightWithin(srcPath, PROXY.maxEdge).png().toBuffer();
  await writeFileAtomically(proxyPath, proxy);
  return { srcPath, proxyPath, ...(await exactProxySize(srcPath)) };
}
