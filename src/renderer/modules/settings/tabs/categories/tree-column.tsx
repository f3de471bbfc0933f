import { Button, IconButton, Loading, TextField } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import { clsx } from "clsx";
import { Box, ChevronRight, Dot, Plus, Store, Trash2 } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { LEVEL_NOUNS, searchTree, type TreeNode } from "./tree";
import type { Tree } from "./use-tree";

const LEVELS = {
  store: { Glyph: Store, indent: "pl-1", childNoun: "品类" },
  category: { Glyph: Box, indent: "pl-5", childNoun: "分组" },
  group: { Glyph: Dot, indent: "pl-15", childNoun: null },
};

interface TreeProps {
  tree: Tree;
  onDelete: (node: TreeNode) => void;
}

export function TreeColumn({ tree, onDelete }: TreeProps) {
  const [search, setSearch] = useState("");
  const isSearching = search.trim() !== "";
  const shown = tree.stores && (isSearching ? searchTree(tree.stores, search) : tree.stores);

  return (
    <aside className="flex w-68 shrink-0 flex-col gap-2 border-r py-3 *:mx-3">
      <TextField
        type="search"
        className="w-auto shrink-0"
        aria-label="搜索店铺 / 品类 / 分组"
        placeholder="搜索店铺 / 品类 / 分组…"
        value={search}
        onChange={(event) => setSearch(event.target.value)}
      />
      <div className="min-h-0 flex-1 overflow-y-auto">
        {!shown && !tree.failed && <Loading />}
        {shown?.length === 0 && <NoRows hasStores={!!tree.stores?.length} />}
        <ul aria-label="图库结构">
          {shown?.map((node) => (
            <Branch key={node.key} node={node} tree={tree} isSearching={isSearching} onDelete={onDelete} />
          ))}
        </ul>
      </div>
      <Button onClick={() => tree.setMode({ kind: "create", key: null })}>＋ 新建店铺</Button>
    </aside>
  );
}

function NoRows({ hasStores }: { hasStores: boolean }) {
  return (
    <div className="px-4 py-10 text-center text-gray-500">
      {hasStores ? "无匹配结果" : "尚未创建店铺"}
      {!hasStores && <p className="mt-1 text-xs">店铺 → 品类 → 分组 逐级建立后即可入库归档</p>}
    </div>
  );
}

function Branch({ node, ...shared }: TreeProps & { node: TreeNode; isSearching: boolean }) {
  const { childNoun } = LEVELS[node.level];
  const isOpen = shared.isSearching || shared.tree.isOpen(node.key);

  return (
    <li>
      <Row node={node} isOpen={isOpen} {...shared} />
      {isOpen && childNoun && (
        <ul>
          {node.children.map((child) => (
            <Branch key={child.key} node={child} {...shared} />
          ))}
          {node.children.length === 0 && !shared.isSearching && (
            <li
              className={clsx("py-1 text-xs text-gray-500", node.level === "store" ? "pl-12" : "pl-16")}
            >{`暂无${childNoun}`}</li>
          )}
        </ul>
      )}
    </li>
  );
}

function Row({ node, isOpen, tree, onDelete }: TreeProps & { node: TreeNode; isOpen: boolean }) {
  const { key, level, record } = node;
  const { Glyph, indent, childNoun } = LEVELS[level];
  const isShown = tree.mode?.kind === "view" && tree.mode.key === key;
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (isShown) row.current?.scrollIntoView({ block: "nearest" });
  }, [isShown]);

  return (
    <div
      ref={row}
      data-key={key}
      className={clsx(
        "group flex h-8 items-center rounded-md pr-1",
        indent,
        isShown ? "bg-selected" : "hover:bg-hover",
      )}
    >
      {childNoun && (
        <IconButton
          icon={ChevronRight}
          size="xs"
          label={isOpen ? "收起" : "展开"}
          aria-expanded={isOpen}
          className={clsx("focus-visible:-outline-offset-2", isOpen && "*:rotate-90")}
          onClick={() => tree.toggle(key)}
        />
      )}
      <button
        type="button"
        title={childNoun ? `${record.name}（${record.code}）` : record.name}
        aria-current={isShown || undefined}
        className="flex h-full min-w-0 flex-1 items-center gap-1.5 rounded-md px-0.5 focus-visible:-outline-offset-2"
        onClick={() => tree.setMode({ kind: "view", key })}
      >
        <Glyph
          className={clsx("size-4 shrink-0", isShown ? "text-accent" : "text-gray-500")}
          strokeWidth={childNoun ? 1.7 : 6}
        />
        <span className={clsx("truncate", isShown && "font-medium")}>{record.name}</span>
        <span className="font-mono text-2xs text-gray-500">{record.code}</span>
      </button>
      <span className="px-1 text-xs text-gray-500 tabular-nums">{formatCount(record.imageCount)}</span>
      {/* Folded and not hidden: the browser gives a hidden button no focus, and Tab would pass it by. */}
      <span className="flex w-0 shrink-0 overflow-clip group-hover:w-auto group-has-focus-visible:w-auto *:focus-visible:-outline-offset-2">
        {childNoun && (
          <IconButton
            icon={Plus}
            size="xs"
            label={`新建${childNoun}`}
            onClick={() => tree.setMode({ kind: "create", key })}
          />
        )}
        <IconButton
          icon={Trash2}
          size="xs"
          label={`删除${LEVEL_NOUNS[level]}`}
          className="hover:text-danger"
          onClick={() => onDelete(node)}
        />
      </span>
    </div>
  );
}
