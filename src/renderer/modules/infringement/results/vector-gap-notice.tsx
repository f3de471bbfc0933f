/*
 * Warns how many library pictures could not be compared visually, and renders nothing for zero.
 */
import { Notice } from "@renderer/components/ui";

export function VectorGapNotice({ count = 0 }: { count?: number }) {
  if (count === 0) return null;
  return (
    <Notice tone="warning">
      {`风险库有 ${count} 张图片没能比对画面（识别组件不可用，或风险图无法读取），改动较大的仿图可能漏检。`}
    </Notice>
  );
}
