import { Button, Loading } from "@renderer/components/ui";
import type { LabelsData } from "./use-labels";

interface ListPlaceholderProps {
  state: LabelsData["state"];
  hasLabels: boolean;
  onRetry: () => void;
}

/** Stands in for a list without rows. Only a load that has succeeded may say that there are no labels. */
export function ListPlaceholder({ state, hasLabels, onRetry }: ListPlaceholderProps) {
  if (state === "loading") return <Loading className="py-16" />;
  if (hasLabels) return <p className="py-16 text-center text-gray-500">没有符合筛选条件的标签。</p>;

  return (
    <div className="flex flex-col items-center gap-2 rounded-lg border border-dashed border-gray-700 px-6 py-16 text-center">
      {state === "failed" ? (
        <Button onClick={onRetry}>重新加载标签</Button>
      ) : (
        <>
          <h2 className="text-base font-semibold">还没有标签</h2>
          <p className="max-w-lg text-xs text-gray-400">
            从图库开始：给任意图片贴第一个标签（详情面板或批量管理），它就会出现在这里。
            之后想省事，再把画面内容类标签交给 AI——贴几张示例图教它，或写一句话描述。
          </p>
        </>
      )}
    </div>
  );
}
