import { Notice } from "@renderer/components/ui";
import { cloudFailuresOf } from "@shared/infringement-groups";
import type { InfringementSummary } from "@shared/types";

export function CloudFailureNotice({ summary }: { summary: InfringementSummary }) {
  const failures = cloudFailuresOf(summary);
  const reason = failures[0]?.detail;
  if (failures.length === 0) return null;
  return (
    <Notice tone="danger" title={`${failures.length} 张图片未完成云端检测，不代表图片安全`}>
      <p title={reason ?? undefined} className="truncate">
        {reason}
      </p>
    </Notice>
  );
}
