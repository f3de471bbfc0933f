import { resolve } from "node:path";
import { AppError } from "@shared/errors";
import { isForeignShare, isPathInside, resolveRealPath } from "./containment";

/** The longest that Windows takes. Resolving one of megabytes would hold the thread for seconds. */
const MAX_PATH_LENGTH = 32_767;

/** Keeps the paths of one request inside a few folders. Links are resolved before anything is judged. */
export class LanPathGuard {
  private readonly roots: { path: string; realPath: string }[];

  /** `isReadOnly` holds over every root, since one may lie within another. */
  constructor(
    roots: readonly string[],
    private readonly isReadOnly: (realPath: string) => boolean,
  ) {
    this.roots = roots.map((root) => {
      const path = resolve(root);
      return { path, realPath: resolveRealPath(path) ?? path };
    });
  }

  /** Not the real path: the partner finds its results under the path that it sent. */
  assertReadable(value: string): string {
    this.locate(value);
    return resolve(value);
  }

  /** The real path, so that the write lands where it was judged even if a link changes meanwhile. */
  assertWritable(value: string): string {
    const { realPath, isRoot } = this.locate(value);
    if (isRoot) throw pathRefusal(`已拒绝写入/删除允许根目录本身：${value}`);
    if (this.isReadOnly(realPath)) throw pathRefusal(`已拒绝写入/删除主机的应用数据：${value}`);
    return realPath;
  }

  assertDeletable(value: string): string {
    return this.assertWritable(value);
  }

  private locate(value: string): { realPath: string; isRoot: boolean } {
    if (value.length > MAX_PATH_LENGTH) throw pathRefusal("路径过长，已拒绝");
    if (isForeignShare(value, this.roots.flatMap(Object.values))) throw outsideRoots(value);

    const realPath = resolveRealPath(resolve(value));
    if (realPath === null) throw pathRefusal(`路径无法解析（悬挂链接或不可达），已拒绝：${value}`);

    const roots = this.roots.filter((root) => isPathInside(realPath, root.realPath));
    if (roots.length === 0) throw outsideRoots(value);
    return { realPath, isRoot: roots.some((root) => isPathInside(root.realPath, realPath)) };
  }
}

function outsideRoots(value: string): AppError {
  return pathRefusal(`路径超出远程允许范围（仅限图库/staging/应用数据/临时目录）：${value}`);
}

export function pathRefusal(message: string): AppError {
  return new AppError("E_REMOTE_PATH_NOT_ALLOWED", message);
}
