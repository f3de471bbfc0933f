/*
 * Holds the workflow rules that need no React: which modules there are, how a node is created,
 * moved and checked, and how a run's progress and time are written. No function changes its
 * arguments; `moveNode` returns a new array.
 */
import { utcToLocalTime } from "@renderer/lib/format/local-time";
import type { ConvertNodeConfig, WorkflowModuleId, WorkflowNodeDef, WorkflowRun } from "@shared/types";

export const ALL_MODULES: WorkflowModuleId[] = [
  "dedupe",
  "infringement",
  "convert",
  "removebg",
  "superres",
  "compress",
  "import",
];

export function createNode(moduleId: WorkflowModuleId): WorkflowNodeDef {
  // A random fraction may have fewer than four digits in base 36: 0.5 becomes "0.i", the slice
  // leaves "i" and the padding makes it "i000".
  const suffix = Math.random().toString(36).slice(2, 6).padEnd(4, "0");
  const id = `node-${Date.now()}-${suffix}`;
  return { id, moduleId, required: moduleId === "import", config: defaultConfig(moduleId) };
}

function defaultConfig(moduleId: WorkflowModuleId): WorkflowNodeDef["config"] {
  switch (moduleId) {
    case "dedupe":
      return { galleryDedupe: true };
    case "infringement":
      return { local: true, cloud: false, cloudServices: [], preset: "standard", policy: "block" };
    case "convert":
      return { format: "png", jpgQuality: 90 };
    default:
      return {};
  }
}

export function moveNode(nodes: WorkflowNodeDef[], node: WorkflowNodeDef, by: -1 | 1): WorkflowNodeDef[] {
  // The node must be the very object in the array, since `indexOf` compares by identity, and the
  // move must stay within the list, since a negative index counts from the end. Moving b by 1 in
  // [a, b, c] leaves [a, c], then inserts at 2: [a, c, b].
  const position = nodes.indexOf(node);
  return nodes.toSpliced(position, 1).toSpliced(position + by, 0, node);
}

/** What the node cannot run without; null when it has everything. */
export function missingConfig({ moduleId, config }: WorkflowNodeDef): string | null {
  const { customTarget, storeId, categoryId, groupId }: ConvertNodeConfig & { groupId?: number } = config;
  const hasCategory = Boolean(storeId && categoryId);
  // Either a custom target or a shop with a category will do here, while the import node below
  // accepts no substitute for its three ids.
  if (moduleId === "convert" && !customTarget && !hasCategory) {
    return "「裁剪尺寸」节点需配置目标尺寸：选择店铺×品类预设，或填写自定义宽高";
  }
  if (moduleId === "import" && !(hasCategory && groupId)) {
    return "「入库」节点需配置归档位置：选择店铺、品类和分组";
  }
  return null;
}

/** Such as "2/4". Skipped nodes do not count. */
export function runProgress({ nodeStates }: WorkflowRun): string {
  // Done, skipped, running and pending give "1/3"; a run with every node skipped gives "0/0".
  const enabled = nodeStates.filter(({ status }) => status !== "skipped");
  return `${enabled.filter(({ status }) => status === "done").length}/${enabled.length}`;
}

export function isUnfinished({ status }: WorkflowRun): boolean {
  return status === "running" || status === "waiting";
}

/** Local "03/15 14:05". */
export function fmtDateTime(utc: string): string {
  // Drops the year and the seconds. A text of any other shape matches nothing and is returned
  // unchanged.
  return utcToLocalTime(utc).replace(/^\d{4}-(\d\d)-(\d\d) (\d\d:\d\d):\d\d$/, "$1/$2 $3");
}
