// The page's data, and every request that it sends.

import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { usePageActive } from "@renderer/stores/active-page-store";
import { useCapabilityStore } from "@renderer/stores/capability-store";
import { toastSuccess } from "@renderer/stores/toast-store";
import { DEFAULT_THRESHOLD } from "@shared/label-terms";
import type { AiRunSummary, Label, LabelWithCount } from "@shared/types";
import { useCallback, useEffect, useRef, useState } from "react";
import type { Teaching } from "./rules";

export interface LabelsData {
  /** "failed" only while there is nothing to show: a later failure leaves the last load in place. */
  state: "loading" | "failed" | "loaded";
  labels: LabelWithCount[];
  settings: { threshold: number };
}

export type LabelActions = ReturnType<typeof createActions>;

const BEFORE_LOAD: LabelsData = { state: "loading", labels: [], settings: { threshold: DEFAULT_THRESHOLD } };

export function useLabels() {
  const [data, setData] = useState(BEFORE_LOAD);
  const lastRequest = useRef(0);

  const reload = useCallback(async () => {
    const request = ++lastRequest.current;
    const succeeded = await attempt(async () => {
      const loaded = await load();
      // A slow answer must not replace a newer one.
      if (request === lastRequest.current) setData(loaded);
    });
    if (!succeeded) setData((shown) => (shown.state === "loading" ? { ...shown, state: "failed" } : shown));
  }, []);

  // Labels are put on images elsewhere, so the counts may have changed while the page was hidden.
  const isActive = usePageActive("labels");
  useEffect(() => {
    if (isActive) void reload();
  }, [isActive, reload]);

  return { ...data, reload, actions: createActions(reload) };
}

async function load(): Promise<LabelsData> {
  const [labels, settings] = await Promise.all([
    invoke("labels:list"),
    invoke("labels:get-settings"),
    useCapabilityStore.getState().load(),
  ]);
  return { state: "loaded", labels, settings };
}

/** An action answers whether it succeeded: after a failure its editor or dialog stays open. */
function createActions(reload: () => Promise<void>) {
  const change = <Result>(request: () => Promise<Result>, onDone?: (result: Result) => void) =>
    attempt(async () => {
      const result = await request();
      await reload();
      onDone?.(result);
    });

  return {
    create: (name: string, onCreated: (label: Label) => void) =>
      change(
        () => invoke("labels:create", { name }),
        (label) => {
          onCreated(label);
          toastSuccess(`已创建「${label.name}」，选一下要不要让 AI 帮忙`);
        },
      ),
    rename: (id: number, name: string) => change(() => invoke("labels:update", { id, name })),
    teach: (id: number, teaching: Teaching) => change(() => invoke("labels:update", { id, ...teaching })),
    merge: (fromId: number, toId: number) =>
      change(
        () => invoke("labels:merge", { fromId, toId }),
        () => toastSuccess("已合并到目标标签"),
      ),
    delete: (id: number) =>
      change(
        () => invoke("labels:delete", { id }),
        () => toastSuccess("标签已删除"),
      ),
    runAi: (threshold: number, onFinished: (summary: AiRunSummary) => void) =>
      change(async () => {
        await invoke("labels:set-settings", { threshold });
        return invoke("labels:ai-run", { threshold });
      }, onFinished),
    clearAi: () =>
      change(
        () => invoke("labels:ai-clear"),
        (count) => toastSuccess(`已清除 ${count} 条 AI 标签`),
      ),
  };
}
