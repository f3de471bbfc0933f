// The three ways in which a processing page takes in images: a folder, several files, or a drop.

import { useLatest } from "@renderer/lib/hooks/use-latest";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke, invokeLocal } from "@renderer/lib/requests/invoke";
import { offeredFolder } from "@renderer/lib/requests/remembered-folder";
import { showScan } from "@renderer/stores/scan-store";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import type { ScanFolderResult } from "@shared/types";
import { useRef, useState, useSyncExternalStore } from "react";
import { mergeSkippedInfo, type SkippedInfo, skippedInfoFrom } from "./intake";
import {
  createPickerController,
  type PickerControllerOptions,
  type PickerOutcome,
} from "./picker-controller";

export type PickMode = "folder" | "files" | "drop";

export interface UseImagePickerOptions<T> extends PickerControllerOptions<T> {
  /** The page's name, which opens the success toasts. */
  name: string;
  folderTitle: string;
  imagesTitle?: string;
  setSkipped?: (updater: (current: SkippedInfo | null) => SkippedInfo | null) => void;
  scan?: ImagePickerScanConfig;
  /** What picking a folder or images does to the list; "replace" unless given. A drop always appends. */
  folderMode?: "replace" | "append";
  /** The refusal, while the page must not change its source. */
  blocked?: () => string | null;
  /** Runs after the list was written. A text that it returns is appended to the success toast. */
  onScanned?: (context: ImagePickerScannedContext<T>) => string | undefined;
  /** Runs when a scan found no image. True means that the page has dealt with it, and no error is shown. */
  onEmpty?: (mode: PickMode, result: ScanFolderResult) => boolean | undefined;
  messages?: { loaded?: SuccessText; added?: SuccessText };
}

type SuccessText = (count: number, result: ScanFolderResult) => string;

export interface ImagePickerScanConfig {
  folderChannel?: "import:scan-folder" | "removebg:scan-folder";
  isRemote?: boolean;
  /** Keeps a partner machine's folder scan here: the host cannot see this machine's folders. */
  localScanWhenRemote?: boolean;
  /** Descends into the first subfolder when the folder itself holds no image. */
  firstSubdirFallback?: boolean;
  /** For a page whose images do not go into the library. */
  anySize?: boolean;
}

export interface ImagePickerScannedContext<T> {
  mode: PickMode;
  result: ScanFolderResult;
  scanned: T[];
  /** Null unless `mode` is "folder". */
  folder: string | null;
}

export interface ImagePickerHandle {
  /** While any scan is in flight. */
  busy: boolean;
  pickFolder(): Promise<void>;
  pickImages(): Promise<void>;
  addFromDrop(files: ArrayLike<File>): Promise<void>;
  /** For a page that clears its list: no scan in flight may fill it again. */
  invalidatePending(): void;
}

interface StartedScan {
  mode: PickMode;
  scan: Promise<ScanFolderResult>;
  folder?: string;
}

export function useImagePicker<T extends { path: string }>(
  options: UseImagePickerOptions<T>,
): ImagePickerHandle {
  const latest = useLatest(options);
  const picking = useRef(false);
  const [controller] = useState(() =>
    createPickerController<T>({
      toItem: (file) => latest.current.toItem(file),
      setItems: (updater) => latest.current.setItems(updater),
    }),
  );

  function refuses(): boolean {
    const refusal = latest.current.blocked?.();
    if (refusal) toastError(refusal);
    return !!refusal;
  }

  async function takeIn({ mode, scan, folder }: StartedScan): Promise<void> {
    const appends = mode === "drop" || latest.current.folderMode === "append";
    const endNotice = showScan({ text: TEXTS[mode].scanning, cancel: controller.cancel });
    try {
      const outcome = await (appends ? controller.append(scan) : controller.replace(scan));
      if (outcome) report(latest.current, outcome, mode, folder);
    } finally {
      endNotice();
    }
  }

  async function pick(choose: () => Promise<void>): Promise<void> {
    if (picking.current || refuses()) return;
    picking.current = true;
    await attempt(choose);
    picking.current = false;
  }

  async function chooseFolder(): Promise<void> {
    const folder = await invoke("dialog:pick-folder", {
      title: latest.current.folderTitle,
      defaultPath: offeredFolder(),
    });
    // The page stays usable behind the dialog, and may have started its work meanwhile.
    if (!folder || refuses()) return;
    await takeIn({ mode: "folder", scan: scanFolder(folder, latest.current.scan), folder });
  }

  async function chooseImages(): Promise<void> {
    const paths = await invoke("dialog:pick-images", {
      title: latest.current.imagesTitle ?? "选择图片（可多选）",
    });
    if (paths.length === 0 || refuses()) return;
    await takeIn({ mode: "files", scan: scanPaths(paths, latest.current.scan) });
  }

  async function addFromDrop(files: ArrayLike<File>): Promise<void> {
    if (refuses()) return;
    const paths = Array.from(files, (file) => window.api.filePath(file)).filter(Boolean);
    if (paths.length === 0) return;
    await attempt(() => takeIn({ mode: "drop", scan: scanPaths(paths, latest.current.scan) }));
  }

  const [actions] = useState(() => ({
    pickFolder: () => pick(chooseFolder),
    pickImages: () => pick(chooseImages),
    addFromDrop,
    invalidatePending: controller.invalidate,
  }));
  return { ...actions, busy: useSyncExternalStore(controller.subscribe, controller.isBusy) };
}

function scanFolder(folder: string, config: ImagePickerScanConfig = {}): Promise<ScanFolderResult> {
  if (config.folderChannel === "removebg:scan-folder") return invoke("removebg:scan-folder", { folder });
  const send = config.isRemote && config.localScanWhenRemote ? invokeLocal : invoke;
  const { firstSubdirFallback, anySize } = config;
  return send("import:scan-folder", { folder, firstSubdirFallback, anySize });
}

function scanPaths(
  paths: string[],
  { firstSubdirFallback, anySize }: ImagePickerScanConfig = {},
): Promise<ScanFolderResult> {
  return invoke("import:scan-dropped", { paths, firstSubdirFallback, anySize });
}

const TEXTS = {
  folder: {
    scanning: "正在读取文件夹中的图片…",
    note: "文件夹扫描跳过",
    none: "文件夹中没有受支持的图片",
    onlySkipped: "文件夹中没有有效图片，",
  },
  files: {
    scanning: "正在读取所选图片…",
    note: "所选图片跳过",
    none: "所选文件中没有受支持的图片",
    onlySkipped: "所选图片中没有可用的，",
  },
  drop: {
    scanning: "正在读取拖入的图片…",
    note: "拖入跳过",
    none: "没有可以添加的图片",
    onlySkipped: "没有可以添加的图片：",
  },
};

function report<T>(
  options: UseImagePickerOptions<T>,
  { result, scanned, committed }: PickerOutcome<T>,
  mode: PickMode,
  folder: string | null = null,
): void {
  if (!committed) {
    if (!options.onEmpty?.(mode, result)) toastError(emptyText(mode, result));
    return;
  }
  const note = skippedInfoFrom(TEXTS[mode].note, result);
  options.setSkipped?.((current) => (mode === "folder" ? note : mergeSkippedInfo(current, note)));
  const addition = options.onScanned?.({ mode, result, scanned, folder }) ?? "";
  toastSuccess(successText(options, mode, result) + addition);
}

function emptyText(
  mode: PickMode,
  { skippedUnsupported: skipped, folderWithImages }: ScanFolderResult,
): string {
  if (folderWithImages) return `图片在里面一层的「${folderWithImages}」文件夹，请直接选择它`;
  return skipped > 0 ? `${TEXTS[mode].onlySkipped}跳过 ${skipped} 个不支持/超限文件` : TEXTS[mode].none;
}

function successText<T>(
  { name, messages }: UseImagePickerOptions<T>,
  mode: PickMode,
  result: ScanFolderResult,
) {
  const count = result.files.length;
  if (mode === "drop") return messages?.added?.(count, result) ?? `${name}：已添加 ${count} 张图片`;
  return messages?.loaded?.(count, result) ?? `${name}：已载入 ${count} 张图片`;
}
