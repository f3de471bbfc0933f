import { useLatest } from "@renderer/lib/hooks/use-latest";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import { toastFailure, toastSuccess } from "@renderer/stores/toast-store";
import { useEffect, useState } from "react";
import { create } from "zustand";
import { queryOf } from "../../places";
import { linkedKey, loadTree, pathTo, type TreeNode } from "./tree";
import { forgetNodeDrafts } from "./use-edit-form";

/** The node that is shown, or the one below which a node is being created: none for a store. */
export type PanelMode = { kind: "view"; key: string } | { kind: "create"; key: string | null } | null;

export type Tree = ReturnType<typeof useTree>;

/** Outlives the settings page, so that a return finds the tree as it was left. */
const useMemory = create<{ lastTreeSel: string | null; lastTreeExpanded: string[] }>(() => ({
  lastTreeSel: null,
  lastTreeExpanded: [],
}));

const DELETE_CHANNELS = {
  store: "stores:delete",
  category: "categories:delete",
  group: "groups:delete",
} as const;

export function useTree() {
  const { data: stores, failed, reload } = useQuery(loadTree, { onError: toastFailure });
  const expanded = useMemory((memory) => memory.lastTreeExpanded);
  // Undefined until the first load has chosen a node.
  const [mode, setMode] = useState<PanelMode>();
  const latestMode = useLatest(mode);
  /** Of a node that exists, but is not in the tree yet. */
  const [awaitedKey, setAwaitedKey] = useState<string | null>(null);

  /** Shows the last node of the path, and opens the way to it. */
  function reveal(path: TreeNode[]): void {
    const key = path.at(-1)?.key;
    setMode(key ? { kind: "view", key } : null);
    expand(path);
  }

  /** Whether the panel is still the one from which a request was sent. A later one may be half filled in. */
  const isUnmoved = () => latestMode.current?.kind === mode?.kind && latestMode.current?.key === mode?.key;

  useEffect(() => {
    if (!stores || mode !== undefined) return;
    const wanted = [linkedKey(queryOf(window.location.hash)), useMemory.getState().lastTreeSel];
    reveal(wanted.map((key) => pathTo(stores, key)).find((path) => path.length > 0) ?? stores.slice(0, 1));
  });

  useEffect(() => {
    if (mode?.kind === "view") useMemory.setState({ lastTreeSel: mode.key });
  }, [mode]);

  return {
    /** Undefined until the first load has succeeded. */
    stores,
    failed,
    reload,
    mode,
    setMode,
    isOpen: (key: string) => expanded.includes(key),
    toggle: (key: string) =>
      useMemory.setState({
        lastTreeExpanded: expanded.includes(key)
          ? expanded.filter((other) => other !== key)
          : [...expanded, key],
      }),

    /** Leaves the form at once, before a slow reload: it would take another name, and create a second node. */
    async handleCreated(key: string): Promise<void> {
      if (isUnmoved()) setMode({ kind: "view", key });
      setAwaitedKey(key);
      const reloaded = await reload();
      setAwaitedKey(null);
      if (reloaded) expand(pathTo(reloaded, key));
    },
    awaitedKey,

    doDelete: (node: TreeNode) =>
      attempt(async () => {
        const { level, key, record } = node;
        const ancestors = pathTo(stores ?? [], key).slice(0, -1);
        await invoke(DELETE_CHANNELS[level], { id: record.id });
        forgetTypedTexts(node);
        toastSuccess(`已删除「${record.name}」`);
        const remaining = (await reload()) ?? [];
        if (isUnmoved()) reveal(level === "store" ? remaining.slice(0, 1) : ancestors);
      }),
  };
}

function expand(path: TreeNode[]): void {
  useMemory.setState(({ lastTreeExpanded }) => ({
    lastTreeExpanded: [...new Set([...lastTreeExpanded, ...path.map((node) => node.key)])],
  }));
}

/** Nobody can save them any more. */
function forgetTypedTexts({ key, children }: TreeNode): void {
  forgetNodeDrafts(key);
  children.forEach(forgetTypedTexts);
}
