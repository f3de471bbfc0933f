// The user marks the print on some boards with one click each, and has them all fitted in one run.

import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { useModelCapability } from "@renderer/lib/requests/use-model-capability";
import { useIsPartnerMachine } from "@renderer/stores/remote-store";
import { toastError, toastInfo, toastSuccess } from "@renderer/stores/toast-store";
import { errorMessage } from "@shared/errors";
import type { PixelSize } from "@shared/types";
import { useCallback, useEffect, useRef, useState } from "react";
import type { BoardActions } from "../boards/use-boards";
import type { Point } from "../card/geometry";
import { fitPrint } from "./fit-print";

export type PointPick = ReturnType<typeof usePointPick>;

/** By board, in the order in which they will be fitted. */
export type Marks = ReadonlyMap<string, Point>;

export function usePointPick(target: PixelSize, boards: BoardActions) {
  const [marks, setMarks] = useState<Marks | null>(null);
  const [progress, setProgress] = useState<{ done: number; total: number } | null>(null);
  const { capability, refresh } = useModelCapability("segment:capability");
  const isPartner = useIsPartnerMachine();
  const isOn = marks !== null;
  const isRunning = progress !== null;

  useEffect(() => {
    if (isOn) return () => void invoke("segment:pick-reset").catch(() => {});
  }, [isOn]);

  const run = useRef<AbortController>(undefined);
  useEffect(() => () => run.current?.abort(), []);

  async function enter(): Promise<void> {
    if (!(await refresh()).available) {
      toastError("分割模型还不能用，请先到「设置 → 智能功能 → 印花点选分割」下载");
      return;
    }
    setMarks(new Map());
    toastInfo("点选模式：在需要贴合的画板上点击印花位置做记号，标完点「批量贴合」");
  }

  /** A board that is marked again keeps its place in the order. */
  const mark = useCallback(
    (id: string, point: Point) =>
      isRunning || setMarks((current) => current && new Map(current).set(id, point)),
    [isRunning],
  );

  async function fitMarked(): Promise<void> {
    const queue = [...(marks ?? [])];
    run.current = new AbortController();
    let fitted = 0;
    const errors: string[] = [];
    for (const [done, [id, point]] of queue.entries()) {
      setProgress({ done, total: queue.length });
      try {
        if (await fitPrint(id, point, target, boards)) {
          fitted++;
          setMarks((current) => current && new Map([...current].filter(([marked]) => marked !== id)));
        }
      } catch (error) {
        errors.push(errorMessage(error));
      }
      if (run.current.signal.aborted) return;
    }
    setProgress(null);
    const report = fittedMessage(fitted, queue.length - fitted - errors.length, errors);
    (fitted < queue.length ? toastError : toastSuccess)(report);
  }

  return {
    /** Null while the mode is off. */
    marks,
    progress,
    isPartner,
    isAvailable: !!capability?.available && !isPartner,
    toggle: () => (isOn ? setMarks(null) : isRunning || attempt(enter)),
    mark,
    fitMarked,
  };
}

/** Another point helps only where the model was at work and found no print. */
function fittedMessage(fitted: number, missed: number, errors: string[]): string {
  const rest = missed > 0 ? `，${missed} 张未识别（记号已保留，重新点击修正位置后再试）` : "";
  const failures = errors.length > 0 ? `，${errors.length} 张出错（${errors[0]}），记号已保留` : "";
  return `批量贴合完成：${fitted} 张成功${rest}${failures}`;
}
