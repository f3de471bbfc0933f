/*
 * Lists the files that could not be analysed, and warns when some of them may be exported all the
 * same.
 */
import { Notice } from "@renderer/components/ui";
import type { DuplicateGroup, FileFailure } from "@shared/types";
import { outsideGroups } from "../rules";

export function FailedFiles({
  failures,
  groups = [],
}: {
  failures: FileFailure[];
  groups?: DuplicateGroup[];
}) {
  if (failures.length === 0) return null;
  // Failures that are also members of a group. With 5 failures, 3 of them outside the groups, this
  // is 2, and the text changes because those 2 are exported unless excluded.
  const inGroups = failures.length - outsideGroups(failures, groups).length;
  return (
    <Notice tone="danger" title={`无法分析（${failures.length}）`}>
      <p className="text-gray-400">
        {inGroups === 0
          ? "这些图片没有经过比对，也不会被导出。"
          : `这些图片没有经过比对。其中 ${inGroups} 张在下面的重复组里，未被排除就会导出；不在组里的不会被导出。`}
      </p>
      <FailureLines failures={failures} />
    </Notice>
  );
}

/**
 * Keyed by index, so the same file may appear twice.
 */
export function FailureLines({ failures }: { failures: FileFailure[] }) {
  return (
    <ul className="max-h-20 overflow-y-auto text-xs wrap-anywhere">
      {failures.map(({ file, error }, index) => (
        <li key={index}>{`${file}：${error}`}</li>
      ))}
    </ul>
  );
}
