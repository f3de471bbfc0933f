import { Button, Notice } from "@renderer/components/ui";
import { isAutoProcessed } from "@shared/dedupe";
import type { DedupeResultV2, DuplicateGroup, FileFailure } from "@shared/types";
import { type ReactNode, useEffect } from "react";
import { countAutoExcluded, startsWithExclusions } from "../store/decisions";
import { review, useReviewStore } from "../store/review-store";
import { DedupeSummary } from "./dedupe-summary";
import { FailedFiles } from "./failed-files";
import { FilterSidebar } from "./filter-sidebar";
import { DuplicateGroupList } from "./group-list";
import { reviewThumbnails } from "./pictures";
import { PipelineProgress } from "./pipeline-progress";
import { ReviewToolbar } from "./review-toolbar";
import { useReviewKeyboard } from "./use-review-keyboard";
import { enterFullscreen } from "./use-review-navigation";

interface ReviewProps {
  result: DedupeResultV2;
  failures: FileFailure[];
  /** Stands below the groups. */
  children?: ReactNode;
}

/** The list of a result's groups, with all that belongs to it. */
export function Review({ result, failures, children }: ReviewProps) {
  useReviewKeyboard(useReviewStore(({ reviewMode }) => reviewMode === "list"));
  useEffect(() => () => reviewThumbnails.keepOnly(new Set()), []);

  return (
    <div className="flex min-h-0 flex-1">
      <FilterSidebar />
      <div className="min-w-0 flex-1 overflow-y-auto px-4 pb-4 [scrollbar-gutter:stable]">
        <div className="flex flex-col gap-2 pt-3">
          <DedupeSummary result={{ ...result, failed: failures }} />
          {result.stages.length > 0 && <PipelineProgress stages={result.stages} />}
          <FailedFiles failures={failures} groups={result.groups} />
          <UncomparedNotice count={result.uncompared ?? 0} />
          <AutoExcludedNotice />
        </div>
        <ReviewToolbar />
        <DuplicateGroupList hasFailures={failures.length > 0} />
        {children}
      </div>
    </div>
  );
}

function UncomparedNotice({ count }: { count: number }) {
  if (count === 0) return null;
  return (
    <Notice tone="warning" title={`图库中有 ${count} 张图片没能比对画面`}>
      它们的文件打不开、暂时找不到，或识别出错。与它们内容完全相同的新图仍会列出，只是相似的不会。
    </Notice>
  );
}

/** Nobody is asked about the copies, be they in a settled group or in one that awaits review. */
function AutoExcludedNotice() {
  const { groups, decisions } = useReviewStore();
  const countIn = (some: DuplicateGroup[]) =>
    some.reduce((sum, group) => sum + countAutoExcluded(group, decisions[group.id]), 0);
  const inSettled = countIn(groups.filter(isAutoProcessed));
  const inPending = countIn(groups) - inSettled;
  const first = groups.find(startsWithExclusions);
  if (!first) return null;

  const lookThrough = () => {
    review().setFilter({ type: "ALL", status: "ALL", hideAutoProcessed: false });
    enterFullscreen(first.id);
  };
  return (
    <Notice
      tone="warning"
      title={[
        (inSettled > 0 || inPending === 0) && `自动处理的组中已排除 ${inSettled} 张`,
        inPending > 0 && `待审核的组中已排除 ${inPending} 张副本`,
        "请过目",
      ]
        .filter(Boolean)
        .join("，")}
      action={
        <Button size="sm" onClick={lookThrough}>
          逐组查看
        </Button>
      }
    >
      同一系列的不同图案（如扑克牌、同一边框换了文字）也可能被分到一组。
    </Notice>
  );
}
