/*
 * Edits the name and the chain of nodes of a workflow, new or existing. The node list lives in the
 * editor; rows and add buttons get it with one `onChange` and answer with a whole new list. No
 * list is changed in place, and this matters: unsaved work is noticed by comparing the list with
 * the first one by identity. Saving checks the configuration of the nodes, sends the workflow and
 * then closes the view.
 */
import { Button, FieldLabel, IconButton, TextField, ToggleChip } from "@renderer/components/ui";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { usePending } from "@renderer/lib/requests/use-pending";
import { usePageWork } from "@renderer/stores/page-dirty-store";
import type { WorkflowDef, WorkflowNodeDef } from "@shared/types";
import { MODULE_LABELS } from "@shared/workflow";
import { ArrowDown, ArrowUp, X } from "lucide-react";
import { useState } from "react";
import { CONFIG_PANELS } from "./config-panels";
import { ALL_MODULES, createNode, missingConfig, moveNode } from "./rules";
import { ViewHeader } from "./view-header";

/** Works on a copy: nothing is stored before "保存". */
export function EditorView({ workflow, onClose }: { workflow?: WorkflowDef; onClose: () => void }) {
  const [name, setName] = useState(workflow?.name ?? "");
  // State without a setter, to keep the very first array. Reading the prop on each render would
  // give a new `[]` for a new workflow every time, and the comparison below would report a change
  // at once.
  const [stored] = useState(workflow?.nodes ?? []);
  const [nodes, setNodes] = useState(stored);
  // The name is compared by value, so typing it back clears the mark. The nodes are compared by
  // identity: moving one up and down again still counts as a change.
  usePageWork("workflow", name !== (workflow?.name ?? "") || nodes !== stored);

  const saving = usePending(() =>
    attempt(async () => {
      // Takes the first message in chain order, so the user is told of one problem at a time.
      const missing = nodes.map(missingConfig).find(Boolean);
      // Thrown inside `attempt`, so a missing setting takes the same path as a failed request.
      if (missing) throw new Error(missing);
      // The id is undefined for a new workflow.
      await invoke("workflow:save", { id: workflow?.id, name: name.trim(), nodes });
      // Reached only after the save went through; on a failure the editor stays open with the
      // edits.
      onClose();
    }),
  );

  return (
    <>
      <ViewHeader title={workflow ? "编辑工作流" : "新建工作流"}>
        <Button onClick={onClose}>取消</Button>
        <Button variant="primary" disabled={!name.trim() || nodes.length === 0} onClick={saving.start}>
          保存
        </Button>
      </ViewHeader>
      <FieldLabel label="工作流名称" className="max-w-md">
        <TextField
          autoFocus={!workflow}
          value={name}
          placeholder="如：去重 → 压缩 → 入库"
          onChange={(event) => setName(event.target.value)}
        />
      </FieldLabel>
      <section className="flex flex-col gap-2">
        <h3 className="text-xs font-medium text-gray-400">节点链（按执行顺序排列）</h3>
        <Chain nodes={nodes} onChange={setNodes} />
        <AddButtons nodes={nodes} onChange={setNodes} />
      </section>
    </>
  );
}

interface ChainProps {
  nodes: WorkflowNodeDef[];
  onChange: (nodes: WorkflowNodeDef[]) => void;
}

/**
 * One id is remembered for the whole chain, so opening one panel closes the other. It is a node id
 * and not a position, so the panel stays open when its node is moved.
 */
function Chain({ nodes, onChange }: ChainProps) {
  const [openId, setOpenId] = useState<string | null>(null);
  if (nodes.length === 0) {
    return (
      <p className="rounded-lg border border-dashed border-gray-700 py-8 text-center text-gray-500">
        点击下方按钮添加节点
      </p>
    );
  }
  return (
    <ol className="flex flex-col gap-2">
      {nodes.map((node) => (
        <NodeRow
          key={node.id}
          {...{ node, nodes, onChange }}
          isOpen={node.id === openId}
          onToggle={() => setOpenId(node.id === openId ? null : node.id)}
        />
      ))}
    </ol>
  );
}

interface NodeRowProps extends ChainProps {
  node: WorkflowNodeDef;
  isOpen: boolean;
  onToggle: () => void;
}

function NodeRow({ node, nodes, onChange, isOpen, onToggle }: NodeRowProps) {
  // Found by identity, so `node` must be an element of this very `nodes` array.
  const position = nodes.indexOf(node);
  const label = MODULE_LABELS[node.moduleId];
  const isImport = node.moduleId === "import";
  // Undefined for a module without settings; its row then has neither the button nor the panel.
  const Panel = CONFIG_PANELS[node.moduleId];
  // `with` copies the list and swaps one element. For a change of settings the caller below merges
  // the old configuration first, since `config` is replaced whole here: without that, ticking one
  // box would drop the other fields.
  const change = (fields: Partial<WorkflowNodeDef>) => onChange(nodes.with(position, { ...node, ...fields }));
  const move = (by: -1 | 1) => onChange(moveNode(nodes, node, by));

  return (
    <li aria-label={label} className="card">
      <div className="flex h-11 items-center gap-1 pr-2 pl-3">
        <span className="w-5 text-xs text-gray-500 tabular-nums">{position + 1}</span>
        <span className="w-18 font-medium">{label}</span>
        <ToggleChip
          className="mr-auto disabled:opacity-80"
          pressed={node.required}
          disabled={isImport}
          title={isImport ? "入库为必选终点" : undefined}
          onClick={() => change({ required: !node.required })}
        >
          {node.required ? "必选" : "可选"}
        </ToggleChip>
        {Panel && (
          <Button size="sm" variant="ghost" aria-expanded={isOpen} onClick={onToggle}>
            配置
          </Button>
        )}
        <IconButton icon={ArrowUp} label="上移" disabled={position === 0} onClick={() => move(-1)} />
        <IconButton icon={ArrowDown} label="下移" disabled={node === nodes.at(-1)} onClick={() => move(1)} />
        <IconButton icon={X} label="移除" onClick={() => onChange(nodes.toSpliced(position, 1))} />
      </div>
      {Panel && isOpen && (
        <div className="flex flex-col items-start gap-3 border-t py-3 pr-3 pl-9">
          <Panel
            config={node.config}
            onChange={(fields) => change({ config: { ...node.config, ...fields } })}
          />
        </div>
      )}
    </li>
  );
}

/**
 * Offers just the modules not yet in the chain, so each can be added once and comes back after its
 * node is removed. A new node goes to the end. When nothing is left, `empty:hidden` takes the
 * container away, and with it the gap it would leave.
 */
function AddButtons({ nodes, onChange }: ChainProps) {
  const unused = ALL_MODULES.filter((moduleId) => nodes.every((node) => node.moduleId !== moduleId));
  return (
    <div className="flex flex-wrap gap-2 empty:hidden">
      {unused.map((moduleId) => (
        <Button key={moduleId} size="sm" onClick={() => onChange([...nodes, createNode(moduleId)])}>
          + {MODULE_LABELS[moduleId]}
        </Button>
      ))}
    </div>
  );
}
