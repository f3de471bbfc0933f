// The page's data, and every request that it sends.

import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import { usePageActive } from "@renderer/stores/active-page-store";
import { useCapabilityStore } from "@renderer/stores/capability-store";
import { toastFailure, toastSuccess } from "@renderer/stores/toast-store";
import { DEFAULT_THRESHOLD } from "@shared/label-terms";
import type { Label, LabelWithCount } from "@shared/types";
import type { Teaching } from "./rules";

export interface LabelsData {
  /** "failed" only while there is nothing to show: a later failure leaves the last load in place. */
  state: "loading" | "failed" | "loaded";
  labels: LabelWithCount[];
  settings: { threshold: number };
}

export type LabelActions = ReturnType<typeof createActions>;

const NOTHING = { labels: [], settings: { threshold: DEFAULT_THRESHOLD } };

export function useLabels() {
  // Labels are put on images elsewhere, so the counts may have changed while the page was hidden.
  const enabled = usePageActive("labels");
  const { data, failed, reload } = useQuery(load, { enabled, onError: toastFailure });
  const shown: LabelsData = data ?? { ...NOTHING, state: failed ? "failed" : "loading" };

  return { ...shown, reload, actions: createActions(reload) };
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
function createActions(reload: () => Promise<unknown>) {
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
    clearAi: () =>
      change(
        () => invoke("labels:ai-clear"),
        (count) => toastSuccess(`已清除 ${count} 条 AI 标签`),
      ),
  };
}
