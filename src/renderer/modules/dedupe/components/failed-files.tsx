import { Notice } from "@renderer/components/ui";
import type { FileFailure } from "@shared/types";

export function FailedFiles({ failures }: { failures: FileFailure[] }) {
  if (failures.length === 0) return null;
  return (
    <Notice tone="danger" title={`无法分析（${failures.length}）`}>
      <p className="text-gray-400">这些图片没有经过比对，也不会被导出。</p>
      <FailureLines failures={failures} />
    </Notice>
  );
}

export function FailureLines({ failures }: { failures: FileFailure[] }) {
  return (
    <ul className="max-h-20 overflow-y-auto text-xs wrap-anywhere">
      {failures.map(({ file, error }, index) => (
        <li key={index}>{`${file}：${error}`}</li>
      ))}
    </ul>
  );
}
