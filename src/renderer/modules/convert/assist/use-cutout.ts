// Removes the background of the selected boards' images. Each board keeps its placement.

import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { useModelCapability } from "@renderer/lib/requests/use-model-capability";
import { usePending } from "@renderer/lib/requests/use-pending";
import { isPartnerMachine } from "@renderer/stores/remote-store";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import type { BoardItem, RemoveBgCapability } from "@shared/types";
import { type RefObject, useEffect, useRef } from "react";
import type { BoardActions, Boards } from "../boards/use-boards";

export type Cutout = ReturnType<typeof useConvertRemoveBg>;

/**
 * A run works on the boards that were selected when it started; a later change of the selection
 * does not alter its targets.
 */
export function useConvertRemoveBg({ selectedItems, actions }: Boards) {
  const { capability } = useModelCapability("removebg:capability");
  const isEditorOpen = useRef(true);
  useEffect(() => {
    // Set again on every mount: in strict mode React runs the cleanup and then the effect once
    // more, and the ref would otherwise stay false.
    isEditorOpen.current = true;
    return () => {
      isEditorOpen.current = false;
    };
  }, []);

  const { isPending, start } = usePending(async () => {
    const refusal = cutoutRefusal(selectedItems, capability);
    if (refusal) toastError(refusal);
    else await attempt(() => cutOut(selectedItems, actions, isEditorOpen));
  });
  return { capability, isBusy: isPending, run: start };
}

/**
 * The order decides which message is shown when several reasons apply. A capability that has not
 * been answered yet counts as unavailable.
 */
function cutoutRefusal(selectedItems: BoardItem[], capability?: RemoveBgCapability): string | null {
  if (selectedItems.length === 0) return "请先选择要去背景的图片";
  if (isPartnerMachine()) return "协作模式下请在主机上使用去背景功能";
  if (!capability?.available) return "抠图组件还不能用，请先到「设置 → 智能功能 → 一键抠图」下载";
  return null;
}

async function cutOut(
  boards: BoardItem[],
  actions: BoardActions,
  isEditorOpen: RefObject<boolean>,
): Promise<void> {
  // Boards can share a source image, and each source is sent once, with the name and proxy size of
  // its first board. Three boards, two of them on the same file, make two items.
  const firstBySource = new Map<string, BoardItem>();
  for (const board of boards) if (!firstBySource.has(board.srcPath)) firstBySource.set(board.srcPath, board);
  const items = [...firstBySource].map(([path, { name, proxyWidth, proxyHeight }]) => ({
    path,
    name,
    proxyWidth,
    proxyHeight,
  }));
  const answers = await invoke("removebg:cutout", { items });
  // Leaving the editor removes the copies of the images, so those that were still to come have failed.
  if (!isEditorOpen.current) return;

  // Answers are matched to sources by position, so they must come back in the order of `items`.
  // From there each board finds its answer through the source path it had at the start.
  const answerBySource = new Map(items.map(({ path }, index) => [path, answers[index]]));
  const answerById = new Map(boards.map(({ id, srcPath }) => [id, answerBySource.get(srcPath)]));
  // An item without a usable answer is returned as it is, so boards outside the run and failed
  // ones keep their image.
  actions.commit((item) => {
    const answer = answerById.get(item.id);
    if (!answer?.ok || !answer.srcPath || !answer.proxyPath) return item;
    // An answer without a proxy size leaves the item's own size in force.
    const { srcPath, proxyPath, proxyWidth = item.proxyWidth, proxyHeight = item.proxyHeight } = answer;
    return { ...item, srcPath, proxyPath, proxyWidth, proxyHeight };
  });

  // The same test as in the commit above, so an answer counts as a success only if it could be
  // filled in. The counts are per source image: two boards on one file count as one.
  const failures = answers.filter(({ ok, srcPath, proxyPath }) => !ok || !srcPath || !proxyPath);
  const succeeded = answers.length - failures.length;
  if (succeeded > 0) toastSuccess(`已去背景 ${succeeded} 张并已回填`);
  if (failures[0]) toastError(`${failures.length} 张抠图失败：${failures[0].error ?? "未知错误"}`);
}
