// The pages never read the disk: they show files through `gravomi-file` addresses, which are answered here
// for a few folders, fetched from the host on a partner machine, and refused everywhere else.
import { resolve } from "node:path";
import { fileResponse } from "@main/lib/file-response";
import { pathExists } from "@main/lib/files";
import { sharp } from "@main/lib/sharp";
import { forwardLibraryFile, placeInHostLibrary } from "@main/remote-connection";
import { isRemoteConnected } from "@main/services/connection-state";
import { isPathInside, isReallyInside } from "@main/services/lan-path-guard";
import { libraryService, rootAnswersSoon } from "@main/services/library";
import { describeError, logError, logWarn } from "@main/services/logger";
import { PROXY_FOLDER, proxyService } from "@main/services/proxy";
import { isSharedTempPath } from "@main/services/staging";
import { thumbnailService } from "@main/services/thumbnail";
import { errorMessage } from "@shared/errors";
import { shell } from "@shell/index";

const MAX_LOGGED_FAILURES = 1000;
const FAILURE_BODIES = { 403: "Forbidden", 404: "Not Found", 500: "Internal Error" } as const;

/** Since the start of the program. */
const librariesShown = new Set<string>();

type FailureStatus = keyof typeof FAILURE_BODIES;

interface Place {
  holds(path: string): boolean | Promise<boolean>;
  serve(path: string): Promise<Response>;
  /** What the log says when a file of this place cannot be read. */
  failure: string;
}

/** In the order in which they are tried. */
const PLACES: readonly Place[] = [
  { holds: isInLibrary, serve: serveLibraryFile, failure: "本地文件读取失败" },
  { holds: isInFallbackProxyFolder, serve: fileResponse, failure: "本地代理图读取失败" },
  { holds: isSharedTempFile, serve: fileResponse, failure: "本地暂存文件读取失败" },
];

export function registerFileProtocol(): void {
  const failures = new FailureLog();
  shell.bridge.handleFileScheme(async ({ url }) => {
    try {
      return await answer(pathOfFileUrl(url), failures);
    } catch (error) {
      const { message, stack } = describeError(error);
      logError("MAIN", `[gravomi-file] 协议处理异常 url=${url}: ${message}`, stack);
      return failureResponse(500);
    }
  });
}

/** A drive letter arrives behind a slash ("/D:/…"); a network share keeps its two slashes. */
export function pathOfFileUrl(url: string): string {
  return decodeURIComponent(new URL(url).pathname).replace(/^\/(?=[a-z]:\/)/i, "");
}

async function answer(asked: string, failures: FailureLog): Promise<Response> {
  // Normalised once, so that the file that is read is the one that was judged: the system takes a ".."
  // behind a link to another folder than the text says.
  const path = resolve(asked);
  // The checks below hold the thread. And as the window loads only six files at a time, a page that is opened now
  // would wait behind the pictures of a drive that gives no answer.
  const root = libraryOf(path);
  const isSilent = root !== null && (await rootAnswersSoon(root)) === undefined;
  const places = isSilent ? placesBeside(path) : PLACES;
  for (const place of places.length === 0 || (await isHostsAlone(asked)) ? [] : places) {
    if (!(await place.holds(path))) continue;
    try {
      return await inDrawableForm(await place.serve(path));
    } catch (error) {
      failures.warnOnce(500, `${place.failure}（${errorMessage(error)}）`, path);
      return failureResponse(500);
    }
  }
  // As it was asked for: the host may run on another system, whose paths this one's rules would garble.
  if (isRemoteConnected()) return serveFromHost(asked, failures);
  if (isSilent) {
    failures.warnOnce(500, "图库所在的磁盘没有响应", root);
    return failureResponse(500);
  }
  failures.warnOnce(403, root ? "路径不在图库目录内" : "尚未配置图库文件夹", path);
  return failureResponse(403);
}

/** For a silent library: the boards need none. A path that is none of ours may lie on the same drive. */
function placesBeside(path: string): readonly Place[] {
  const { tempDir, userDataDir } = shell.info;
  const isOurs = isPathInside(path, tempDir) || isPathInside(path, userDataDir);
  return isOurs ? PLACES.filter(({ holds }) => holds !== isInLibrary) : [];
}

/**
 * Both machines may keep their library at the same path, where one item code stands for two designs. A proxy
 * is named by its content, so this machine's is as good as the host's.
 */
async function isHostsAlone(path: string): Promise<boolean> {
  const place = placeInHostLibrary(path);
  if (!place) return false;
  return place[0] !== PROXY_FOLDER || !isInLibrary(path) || !(await pathExists(path));
}

async function serveFromHost(path: string, failures: FailureLog): Promise<Response> {
  const response = await forwardLibraryFile(path);
  if (!response) failures.warnOnce(404, "远程图库未找到文件或拉取失败", path);
  return response ? inDrawableForm(response) : failureResponse(404);
}

/** The window's browser draws no TIFF. */
async function inDrawableForm(response: Response): Promise<Response> {
  if (response.headers.get("content-type") !== "image/tiff") return response;
  const picture = sharp(Buffer.from(await response.arrayBuffer())).autoOrient();
  // It is looked at once and never stored: the quickest packing will do.
  const png = new Uint8Array(await picture.png({ compressionLevel: 1 }).toBuffer());
  return new Response(png, {
    headers: { "content-type": "image/png", "content-length": String(png.length) },
  });
}

function isInLibrary(path: string): boolean {
  const root = libraryOf(path);
  return root !== null && isReallyInside(path, root);
}

/** Also one that was left for another: boards that are open still show its pictures. */
function libraryOf(path: string): string | null {
  const current = libraryService.isConfigured() ? libraryService.root() : null;
  if (current) librariesShown.add(current);
  return [...librariesShown].find((root) => isPathInside(path, root)) ?? current;
}

/** Older libraries hold their thumbnails as JPEG files. */
async function serveLibraryFile(path: string): Promise<Response> {
  try {
    return await fileResponse(path);
  } catch (error) {
    const legacyPath = thumbnailService.legacyThumbPath(path);
    if (!legacyPath || (await pathExists(path)) || !(await pathExists(legacyPath))) throw error;
    if (!isInLibrary(legacyPath)) throw error;
    return fileResponse(legacyPath);
  }
}

function isInFallbackProxyFolder(path: string): boolean {
  const folder = proxyService.fallbackProxyRoot();
  return isPathInside(path, folder) && !isPathInside(folder, path);
}

async function isSharedTempFile(path: string): Promise<boolean> {
  return isSharedTempPath(path) && (await pathExists(path));
}

function failureResponse(status: FailureStatus): Response {
  return new Response(FAILURE_BODIES[status], { status });
}

/** A grid asks for the same missing thumbnail again and again, which must not fill the log. */
class FailureLog {
  private readonly logged = new Set<string>();

  warnOnce(status: FailureStatus, reason: string, path: string): void {
    const failure = `${status}:${path}`;
    if (this.logged.has(failure)) return;
    if (this.logged.size >= MAX_LOGGED_FAILURES) this.logged.clear();
    this.logged.add(failure);
    logWarn("MAIN", `[gravomi-file] ${status} ${reason}: ${path}`);
  }
}
