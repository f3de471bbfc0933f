/*
 * Draws the searchable tree of stores, categories and groups as one flat, scrolling list. The
 * stores, filtered while there is a search text, are flattened by linesOf into lines, and Lines
 * draws just the stretch in view. Rows hold no state: folding, selecting and creating go to the
 * shared tree object, and deleting goes to the callback. The height of a line is fixed, because
 * the position of each row is worked out from its index.
 */
import { Button, IconButton, Loading, TextField } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import { revealRow, useVisibleRows } from "@renderer/lib/pictures/use-visible-rows";
import type { ArchiveLevel } from "@shared/types";
import { clsx } from "clsx";
import { Box, ChevronRight, Dot, Plus, Store, Trash2 } from "lucide-react";
import { useLayoutEffect, useMemo, useRef, useState } from "react";
import { LEVEL_NOUNS, linesOf, searchTree, type TreeLine, type TreeNode } from "./tree";
import type { Tree } from "./use-tree";

/**
 * Has to agree with the h-8 class of the rows, which is 32 pixels at the usual root font size of
 * 16. If the two differ, the drawn rows drift away from the scroll position.
 */
const LINE_HEIGHT_PX = 32;

/**
 * A null childNoun marks the lowest level: such a row gets neither the fold button nor the one
 * that creates a child.
 */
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
  // Blanks alone do not count as a search, so the normal folding stays in force.
  const isSearching = search.trim() !== "";
  // Stays undefined until the stores are loaded, which keeps loading apart from an empty result.
  // Memoised so that a render for another reason, such as a selection, does not search the whole
  // tree again.
  const shown = useMemo(
    () => tree.stores && (isSearching ? searchTree(tree.stores, search) : tree.stores),
    [tree.stores, isSearching, search],
  );
  // During a search the tree's own folding is not passed on, so it has no say in which matches are
  // listed.
  const lines = linesOf(shown ?? [], isSearching ? undefined : tree.isOpen);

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
      {!shown && !tree.failed && <Loading />}
      {shown?.length === 0 && <NoRows hasStores={!!tree.stores?.length} />}
      <Lines lines={lines} tree={tree} onDelete={onDelete} />
      <Button onClick={() => tree.setMode({ kind: "create", key: null })}>＋ 新建店铺</Button>
    </aside>
  );
}

/** Only those in view are drawn: a category may have thousands of groups. */
function Lines({ lines, tree, onDelete }: TreeProps & { lines: TreeLine[] }) {
  const list = useRef<HTMLUListElement>(null);
  // The range of line indexes to draw, with end exclusive as slice expects it.
  const { first, end } = useVisibleRows(() => list.current, lines.length, LINE_HEIGHT_PX, 4);

  // In create mode no row is marked, although the mode may carry the parent's key.
  const shownKey = tree.mode?.kind === "view" ? tree.mode.key : null;
  const shownLine = lines.findIndex(({ node }) => node.key === shownKey);
  // The effect depends on whether the selected node is listed and not on its index. It therefore
  // runs when another node is selected or when the node's line appears, for instance after
  // loading, but folding a branch above does not pull the list back to the selection.
  const isListed = shownLine >= 0;
  useLayoutEffect(() => {
    const scroller = list.current?.parentElement;
    if (scroller && isListed) revealRow(scroller, shownLine, LINE_HEIGHT_PX);
  }, [shownKey, isListed]);

  // The list keeps its full height and pads the top for the lines left out. With 1000 lines and
  // first at 100, it is 32000 pixels high with 3200 of padding, which the height includes under
  // Tailwind's border-box sizing. Scroll anchoring is turned off because the browser would
  // otherwise answer the changing padding by moving the scroll position. An "empty" line carries
  // the key of its parent, hence the suffix that keeps the two keys distinct.
  return (
    <div className="min-h-0 flex-1 overflow-y-auto [overflow-anchor:none]">
      <ul
        ref={list}
        aria-label="图库结构"
        style={{ height: lines.length * LINE_HEIGHT_PX, paddingTop: first * LINE_HEIGHT_PX }}
      >
        {lines
          .slice(first, end)
          .map(({ node, isOpen, saysEmpty }) =>
            saysEmpty ? (
              <NothingBelow key={`${node.key} empty`} level={node.level} />
            ) : (
              <Row
                key={node.key}
                node={node}
                isOpen={isOpen}
                isShown={node.key === shownKey}
                tree={tree}
                onDelete={onDelete}
              />
            ),
          )}
      </ul>
    </div>
  );
}

/**
 * An empty list has two causes: a search without a match, or no stores at all. The second also
 * says how to begin.
 */
function NoRows({ hasStores }: { hasStores: boolean }) {
  return (
    <div className="px-4 py-10 text-center text-gray-500">
      {hasStores ? "无匹配结果" : "尚未创建店铺"}
      {!hasStores && <p className="mt-1 text-xs">店铺 → 品类 → 分组 逐级建立后即可入库归档</p>}
    </div>
  );
}

/**
 * The level is that of the parent that has nothing below it, so it must be store or category; a
 * group has no childNoun to name. The larger indent matches the deeper parent.
 */
function NothingBelow({ level }: { level: ArchiveLevel }) {
  return (
    <li
      className={clsx("h-8 text-xs leading-8 text-gray-500", level === "store" ? "pl-12" : "pl-16")}
    >{`暂无${LEVELS[level].childNoun}`}</li>
  );
}

interface RowProps extends TreeProps {
  node: TreeNode;
  isOpen: boolean;
  isShown: boolean;
}

/**
 * Folding and selecting are separate buttons, so a branch can be opened without leaving the panel
 * on the right. The hidden actions have zero width until the row is hovered or holds visible
 * keyboard focus, which keeps them reachable with Tab.
 */
function Row({ node, isOpen, isShown, tree, onDelete }: RowProps) {
  const { key, level, record } = node;
  // Glyph has a capital because JSX would take a lower-case name for an HTML element.
  const { Glyph, indent, childNoun } = LEVELS[level];

  return (
    <li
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
    </li>
  );
}
