import { partnerRedirect } from "@renderer/lib/requests/partner-mode";
import { moduleRegistry } from "@renderer/modules/registry";
import type { RemoteStatus } from "@shared/api";
import type { OnboardingIntent } from "@shared/ipc";
import type { ModuleId } from "@shared/module";

const STAGES_OF_WORK: OnboardingIntent[] = ["cleanup", "edit", "archive"];

export function cardOrder(intent?: OnboardingIntent): OnboardingIntent[] {
  return intent ? [intent, ...STAGES_OF_WORK.filter((stage) => stage !== intent)] : STAGES_OF_WORK;
}

/** Why the module cannot be opened, in the few words that fit on its button; null when it can. */
export function closedReason(id: ModuleId, status: RemoteStatus | null): string | null {
  if (!moduleRegistry.get(id)) return "暂未提供";
  return partnerRedirect(id, status) ? "请在主机上使用" : null;
}
