/*
 * Shows the archive's tree on the left and, on the right, the one form or message that fits the
 * tree's current mode. useTree holds the stores, the mode and the loading state, and both sides
 * read from it and change it through its methods. Panel turns the mode's key into a path of nodes
 * and picks a create form, an edit form, a loading sign or a message from it. Deleting takes two
 * steps: either side only names the node, and the dialog kept here asks before the tree deletes
 * it.
 */
import { CategoryCreatePanel, GroupCreatePanel, StoreCreatePanel } from "@renderer/components/structure";
import { Button, ConfirmDialog, Loading } from "@renderer/components/ui";
import { usePending } from "@renderer/lib/requests/use-pending";
import type { ArchiveLevel } from "@shared/types";
import { type ReactNode, useState } from "react";
import { CategoryEditPanel } from "./category-edit-panel";
import { GroupEditPanel, StoreEditPanel } from "./edit-panels";
import { LEVEL_NOUNS, nodeKey, pathTo, type TreeNode } from "./tree";
import { TreeColumn } from "./tree-column";
import { type Tree, useTree } from "./use-tree";

export function CategoriesTreePage() {
  const tree = useTree();
  // The node the dialog asks about. Closing clears it only if it is still the same node, so a
  // deletion that ends late cannot close a question asked about another one since.
  const [doomed, setDoomed] = useState<TreeNode | null>(null);

  return (
    <div className="flex min-h-0 flex-1">
      <TreeColumn tree={tree} onDelete={setDoomed} />
      {/* A form belongs to its node, and another node gets its own. */}
      <Panel key={`${tree.mode?.kind} ${tree.mode?.key}`} tree={tree} onDelete={setDoomed} />
      {doomed && (
        <DeleteDialog
          node={doomed}
          tree={tree}
          onClose={() => setDoomed((asked) => (asked === doomed ? null : asked))}
        />
      )}
    </div>
  );
}

function Panel({ tree, onDelete }: { tree: Tree; onDelete: (node: TreeNode) => void }) {
  const { stores = [], mode } = tree;
  if (!mode) return <NoPanel tree={tree} />;

  // From the store down to the node with this key, so the last entry is the node itself. An empty
  // path means that the loaded tree has no such node.
  const path = pathTo(stores, mode.key);
  const node = path.at(-1);
  // A null key stands for a new store, which has no parent. With any other key the parent must
  // still exist, otherwise the create mode falls through to the cases for a missing node below.
  if (mode.kind === "create" && (node || mode.key === null)) {
    return (
      <div className="flex-1 overflow-y-auto p-6">
        <CreatePanel path={path} tree={tree} />
      </div>
    );
  }
  // A node just created is absent until the reload brings it. Without this case it would be
  // reported as gone.
  if (!node && mode.key === tree.awaitedKey) return <Loading className="flex-1" />;
  if (!node) return tree.failed ? <Reload tree={tree} /> : <Message>这一项已不存在，请重新选择</Message>;

  // onDelete only opens the question in the page; nothing is deleted from here.
  const callbacks = { onSaved: tree.reload, onDelete: () => onDelete(node) };
  // Testing the level also narrows the type of node.record, which is why each panel gets its
  // record without a cast.
  if (node.level === "store") return <StoreEditPanel store={node.record} {...callbacks} />;
  if (node.level === "category") return <CategoryEditPanel category={node.record} {...callbacks} />;
  return <GroupEditPanel group={node.record} {...callbacks} />;
}

/** The form for a node below the last one of the path. */
function CreatePanel({ path, tree }: { path: TreeNode[]; tree: Tree }) {
  // The length of the path decides the form: empty gives a store, [store] a category, [store,
  // category] a group.
  const [store, category] = path.map((node) => node.record);
  const parent = path.at(-1);
  // A finished creation hands the tree the key of the new node. Cancelling goes back to the
  // parent's panel, or to no selection when there is no parent.
  const callbacks = (level: ArchiveLevel) => ({
    onCreated: (id: number) => tree.handleCreated(nodeKey(level, id)),
    onCancel: () => tree.setMode(parent ? { kind: "view", key: parent.key } : null),
  });

  if (!store) return <StoreCreatePanel {...callbacks("store")} />;
  const inStore = { storeId: store.id, storeCode: store.code ?? undefined };
  if (!category)
    return <CategoryCreatePanel {...inStore} storeName={store.name} {...callbacks("category")} />;
  return (
    <GroupCreatePanel
      {...inStore}
      categoryId={category.id}
      categoryCode={category.code ?? undefined}
      contextLabel={`${store.name} × ${category.name}`}
      {...callbacks("group")}
    />
  );
}

function NoPanel({ tree }: { tree: Tree }) {
  // Failure counts here only while there are no stores at all; a list that is already loaded stays
  // usable after a failed reload.
  if (!tree.stores && tree.failed) return <Reload tree={tree} />;
  // An undefined mode is still undecided and shows loading, whereas null means that nothing is
  // selected and goes on to the messages.
  if (!tree.stores || tree.mode === undefined) return <Loading className="flex-1" />;
  if (tree.stores.length > 0) return <Message>从左侧选择店铺、品类或分组</Message>;
  return (
    <Message>
      先创建一个店铺，逐步搭建 店铺 → 品类 → 分组 结构
      <Button variant="primary" onClick={() => tree.setMode({ kind: "create", key: null })}>
        新建店铺
      </Button>
    </Message>
  );
}

function Reload({ tree }: { tree: Tree }) {
  return (
    <Message>
      <Button onClick={tree.reload}>重新加载</Button>
    </Message>
  );
}

function Message({ children }: { children: ReactNode }) {
  return (
    <div className="flex flex-1 flex-col items-center justify-center gap-4 p-6 text-gray-500">{children}</div>
  );
}

function DeleteDialog({ node, tree, onClose }: { node: TreeNode; tree: Tree; onClose: () => void }) {
  const noun = LEVEL_NOUNS[node.level];
  // The dialog closes only when the promise from doDelete fulfils; were it to reject, the question
  // would stay open.
  const deletion = usePending(() => tree.doDelete(node).then(onClose));
  return (
    <ConfirmDialog
      open
      danger
      title={`删除${noun}`}
      confirmText="删除"
      onConfirm={deletion.start}
      onCancel={onClose}
    >
      {`确认删除${noun}「${node.record.name}」？`}
      {node.level === "store" && "其下品类和分组将一并删除（有图片时会被拒绝）。"}
      {node.level === "category" && "其下分组将一并删除（有图片时会被拒绝）。"}
    </ConfirmDialog>
  );
}
