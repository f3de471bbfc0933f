import { utcToLocalTime } from "@renderer/lib/format/local-time";
import { partnerRedirect } from "@renderer/lib/requests/partner-mode";
import type { RemoteStatus } from "@shared/api";
import type { OnboardingIntent } from "@shared/ipc";
import type { ModuleId } from "@shared/module";

const STAGES_OF_WORK: OnboardingIntent[] = ["cleanup", "edit", "archive"];

export function cardOrder(intent?: OnboardingIntent): OnboardingIntent[] {
  return intent ? [intent, ...STAGES_OF_WORK.filter((stage) => stage !== intent)] : STAGES_OF_WORK;
}

/** Why the module cannot be opened, in the few words that fit on its button; null when it can. */
export function closedReason(id: ModuleId, status: RemoteStatus | null): string | null {
  return partnerRedirect(id, status) ? "请在主机上使用" : null;
}

/** Of a time that the database stamped in UTC; empty when it is none. */
export function timeSince(utc: string, now = Date.now()): string {
  const time = new Date(`${utc.replace(" ", "T")}Z`);
  const minutes = Math.floor((now - time.getTime()) / 60_000);
  const hours = Math.floor(minutes / 60);
  const days = Math.floor(hours / 24);

  if (Number.isNaN(minutes)) return "";
  if (minutes < 1) return "刚刚";
  if (hours < 1) return `${minutes} 分钟前`;
  if (days < 1) return `${hours} 小时前`;
  return days < 30 ? `${days} 天前` : utcToLocalTime(utc).slice(0, 10);
}
