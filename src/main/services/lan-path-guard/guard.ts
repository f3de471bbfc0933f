import { resolve } from "node:path";
import { AppError } from "@shared/errors";
import { isPathInside, resolveRealPath } from "./containment";

/** Keeps the paths that a partner names inside a few folders. Links are resolved before anything is judged. */
export class LanPathGuard {
  /**
   * `rootsProvider` is asked at every check, so that a new library root counts at once. `isReadOnly` holds over
   * every root, since one may lie within another.
   */
  constructor(
    private readonly rootsProvider: () => string[],
    private readonly isReadOnly: (realPath: string) => boolean,
  ) {}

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
    const realPath = resolveRealPath(resolve(value));
    if (realPath === null) throw pathRefusal(`路径无法解析（悬挂链接或不可达），已拒绝：${value}`);

    const roots = this.rootsProvider()
      .map((root) => resolveRealPath(resolve(root)) ?? resolve(root))
      .filter((root) => isPathInside(realPath, root));
    if (roots.length === 0) {
      throw pathRefusal(`路径超出远程允许范围（仅限图库/staging/应用数据/临时目录）：${value}`);
    }
    return { realPath, isRoot: roots.some((root) => isPathInside(root, realPath)) };
  }
}

export function pathRefusal(message: string): AppError {
  return new AppError("E_REMOTE_PATH_NOT_ALLOWED", message);
}
