import { basename, join } from "node:path";
import { pathExists } from "@main/lib/files";
import { copyChecked, copyUnique, InfringementTask, summaryOfBatch } from "@main/modules/infringement";
import { taskManager } from "@main/services/task";
import {
  classifyExportGroup,
  cloudFailureOf,
  cloudFailuresOf,
  EXPORT_GROUP_META,
} from "@shared/infringement-groups";
import type {
  InfringementExportGroup,
  InfringementNodeConfig,
  InfringementPolicy,
  InfringementResultItem,
  InfringementSummary,
} from "@shared/types";
import { GONE, type NodeAdapter, type NodeContext, requireImagePaths } from "./adapter";

const GROUPS: InfringementExportGroup[] = ["ready", "check", "reject", "unchecked"];

export const infringementAdapter: NodeAdapter = {
  async run(context) {
    const {
      local = true,
      cloud = false,
      cloudServices = [],
      preset,
    }: Partial<InfringementNodeConfig> = context.config;
    const paths = await requireImagePaths(context);
    const task = new InfringementTask({ paths, local, cloud, cloudServices, preset });
    const { batchId } = await context.follow(taskManager.submit(task));

    const summary = summaryOfBatch(batchId);
    if (!summary) throw new Error("侵权检测未产生结果");
    if (summary.coverage === "none") {
      const reason = cloudFailuresOf(summary)[0]?.detail ?? "风险库为空且未开启云端检测";
      throw new Error(`未检测：${reason}，已阻断工作流`);
    }

    const policy = policyOf(context.config);
    if (summary.items.some((item) => needsReview(item, policy))) return { resultId: batchId };
    context.setStats(await writeOutputs(summary, context));
  },

  /** The decision is in the reviews, which the page has stored by now. */
  async finalize(context) {
    const summary = context.waitHandle && summaryOfBatch(context.waitHandle.resultId);
    if (!summary) throw new Error("没有可导出的侵权检测结果");
    return writeOutputs(summary, context);
  },
};

function policyOf({ policy, onHighRisk }: Partial<InfringementNodeConfig>): InfringementPolicy {
  return policy ?? (onHighRisk === "auto-remove" ? "auto-remove" : "block");
}

function needsReview(item: InfringementResultItem, policy: InfringementPolicy): boolean {
  const group = classifyExportGroup(item);
  if (policy === "review-only") return group !== "ready";
  return policy === "block" && group === "reject" && item.review === "unreviewed";
}

/** The next node does not look into subfolders, so "_rejected" stays behind. Gives the node's stats. */
async function writeOutputs(
  summary: InfringementSummary,
  { outputDir, config, leftBehind }: NodeContext,
): Promise<string> {
  const passing = policyOf(config) === "review-only" ? ["ready"] : ["ready", "check"];
  const rejectedDir = join(outputDir, "_rejected");
  const counts = { ready: 0, check: 0, reject: 0, unchecked: 0 };

  for (const item of summary.items) {
    if (!(await pathExists(item.path))) {
      leftBehind.set(item.filename, GONE);
      continue;
    }
    const group = groupOf(item, summary);
    counts[group]++;
    if (group === "unchecked") leftBehind.set(item.filename, whyUnchecked(item));
    if (passing.includes(group)) await copyChecked(item, outputDir);
    else await copyUnique(item.path, join(rejectedDir, EXPORT_GROUP_META[group].dir));
  }
  for (const { path, error } of summary.failed) {
    leftBehind.set(basename(path), error);
    // What the check could not read may not be copyable either.
    await copyUnique(path, join(rejectedDir, "检测失败")).catch(() => {});
  }

  return GROUPS.filter((group) => group === "ready" || counts[group] > 0)
    .map((group) => `${EXPORT_GROUP_META[group].label} ${counts[group]}`)
    .join("，");
}

/** A hint may pass unseen. That the cloud was to check a design and did not is more than a hint. */
function groupOf(item: InfringementResultItem, summary: InfringementSummary): InfringementExportGroup {
  const group = classifyExportGroup(item);
  const lacksCloud = summary.cloudServicesCalled.length > 0 && cloudFailureOf(item);
  return group === "check" && lacksCloud ? "unchecked" : group;
}

/** The check notes a failure as a signal, such as a file that cannot be decoded or a cloud that did not answer. */
function whyUnchecked(item: InfringementResultItem): string {
  const note = cloudFailureOf(item) ?? item.signals.find(({ type }) => type === "meta");
  return note?.detail ?? EXPORT_GROUP_META.unchecked.label;
}
