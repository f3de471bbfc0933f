// The archive's stores, categories and groups as one tree.

import { invoke } from "@renderer/lib/requests/invoke";
import { containsText } from "@shared/compare-text";
import type { ArchiveLevel, CategoryWithCount, GroupWithCount, StoreWithCount } from "@shared/types";

interface Node<Level extends ArchiveLevel, Fields, Child> {
  level: Level;
  /** Unique in the whole tree. */
  key: string;
  record: Fields;
  children: Child[];
}

type GroupNodeData = Node<"group", GroupWithCount, never>;
type CategoryNodeData = Node<"category", CategoryWithCount, GroupNodeData>;
export type StoreNodeData = Node<"store", StoreWithCount, CategoryNodeData>;
export type TreeNode = StoreNodeData | CategoryNodeData | GroupNodeData;

export const LEVEL_NOUNS = { store: "店铺", category: "品类", group: "分组" } as const;

/** "s:1", "c:1" or "g:1". */
export function nodeKey(level: ArchiveLevel, id: number): string {
  return `${level[0]}:${id}`;
}

export async function loadTree(): Promise<StoreNodeData[]> {
  const stores = await invoke("stores:list");
  return Promise.all(stores.map(async (store) => nodeOf("store", store, await loadCategories(store.id))));
}

async function loadCategories(storeId: number): Promise<CategoryNodeData[]> {
  const categories = await invoke("categories:list", { storeId });
  return Promise.all(
    categories.map(async (category) => {
      const groups = await invoke("groups:list", { storeId, categoryId: category.id });
      return nodeOf(
        "category",
        category,
        groups.map((group) => nodeOf("group", group, [])),
      );
    }),
  );
}

function nodeOf<Level extends ArchiveLevel, Fields extends { id: number }, Child = never>(
  level: Level,
  record: Fields,
  children: Child[],
): Node<Level, Fields, Child> {
  return { level, key: nodeKey(level, record.id), record, children };
}

/** From the store down to the node with this key; empty when there is none. */
export function pathTo(nodes: readonly TreeNode[], key: string | null): TreeNode[] {
  for (const node of nodes) {
    if (node.key === key) return [node];
    const below = pathTo(node.children, key);
    if (below.length > 0) return [node, ...below];
  }
  return [];
}

/** A line of the drawn tree. An open node with nothing below it is followed by one that says so. */
export interface TreeLine {
  node: TreeNode;
  isOpen: boolean;
  saysEmpty?: true;
}

/** The nodes and, below each open one, its children. All are open without `isNodeOpen`, as after a search. */
export function linesOf(nodes: readonly TreeNode[], isNodeOpen?: (key: string) => boolean): TreeLine[] {
  return nodes.flatMap((node): TreeLine[] => {
    const isOpen = node.level !== "group" && (!isNodeOpen || isNodeOpen(node.key));
    const line = { node, isOpen };
    if (isOpen && isNodeOpen && node.children.length === 0) return [line, { ...line, saysEmpty: true }];
    return isOpen ? [line, ...linesOf(node.children, isNodeOpen)] : [line];
  });
}

/** The node that an address such as "#/settings?edit=group&groupId=7" names. */
export function linkedKey(query: URLSearchParams): string | null {
  const level = (["store", "category", "group"] as const).find((level) => level === query.get("edit"));
  return level ? nodeKey(level, Number(query.get(`${level}Id`))) : null;
}

/** The nodes that match, with the way to them. One with no match below it shows all of its children. */
export function searchTree<T extends TreeNode>(nodes: readonly T[], text: string): T[] {
  return nodes.flatMap((node) => {
    const wanted = searchTree<TreeNode>(node.children, text);
    if (wanted.length > 0) return [{ ...node, children: wanted }];
    const matches = [node.record.name, node.record.code].some((word) => containsText(word, text));
    return matches ? [{ ...node, children: node.children.map((child) => ({ ...child, children: [] })) }] : [];
  });
}
