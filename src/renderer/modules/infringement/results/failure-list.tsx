import { Folded } from "@renderer/components/ui";
import type { InfringementSummary } from "@shared/types";

export function FailureList({ failed }: Pick<InfringementSummary, "failed">) {
  if (failed.length === 0) return null;
  return (
    <Folded summary={`失败明细（${failed.length}）`}>
      <ul className="max-h-32 overflow-y-auto text-xs text-danger wrap-anywhere">
        {failed.map(({ path, filename, error }) => (
          <li key={path} title={path}>{`${filename}：${error}`}</li>
        ))}
      </ul>
    </Folded>
  );
}
