// What can run here and now. A chain names shops, categories and groups by their ids, which mean others in
// another library.

import { galleryRepository } from "@main/modules/gallery";
import { connectionState } from "@main/services/connection-state";
import { AppError } from "@shared/errors";
import type { InfringementNodeConfig, WorkflowNodeDef, WorkflowTarget } from "@shared/types";
import { MODULE_LABELS } from "@shared/workflow";

/** Throws the reason why a node can't run here and now. */
export function assertRunnable(node: WorkflowNodeDef): void {
  const label = `「${MODULE_LABELS[node.moduleId] ?? node.moduleId}」`;
  const hostUrl = connectionState.current?.baseUrl;
  if (hostUrl && needsOwnLibrary(node)) {
    throw new AppError(
      "E_REMOTE_READONLY",
      `连接主机期间不能运行${label}，请先在「设置 → 多人协作」断开连接`,
    );
  }

  const { storeId, categoryId, groupId, ...target } = targetOf(node);
  if (!storeId) return;
  if (target.hostUrl !== hostUrl) {
    const owner = target.hostUrl ? `主机 ${target.hostUrl} 的` : "本机的";
    throw new AppError("E_STATE", `${label}的目标店铺属于${owner}图库，请编辑工作流，重新选择`);
  }
  const isThere =
    galleryRepository.getStore(storeId) &&
    (!categoryId || galleryRepository.getCategory(categoryId)) &&
    (!groupId || galleryRepository.getGroup(groupId));
  if (!isThere) throw new AppError("E_STATE", `${label}的目标已被删除，请编辑工作流，重新选择`);
}

/** The reviews are closed to partners, and so is the archive. */
function needsOwnLibrary({ moduleId, config }: WorkflowNodeDef): boolean {
  const { policy, onHighRisk }: Partial<InfringementNodeConfig> = config;
  if (moduleId === "infringement") return (policy ?? onHighRisk) !== "auto-remove";
  return moduleId === "dedupe" || moduleId === "import";
}

/** A size of its own makes the shop's meaningless. */
function targetOf({ config }: WorkflowNodeDef): WorkflowTarget {
  return config.customTarget ? {} : config;
}
