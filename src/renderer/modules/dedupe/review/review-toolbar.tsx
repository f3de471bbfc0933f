import { Button, ConfirmDialog, SegmentedControl } from "@renderer/components/ui";
import { REDO_KEYS, UNDO_KEYS } from "@renderer/lib/keyboard/key-names";
import { useState } from "react";
import { countLostToRecommendations } from "../store/decisions";
import { review, useReviewStore } from "../store/review-store";

const VIEWS = [
  { value: "list", label: "列表态" },
  { value: "fullscreen", label: "全屏态" },
] as const;

const BATCH_TEXTS = {
  self: {
    accept: { children: "接受全部推荐", title: "接受全部未审核组的系统推荐" },
    exclude: { children: "排除全部", title: "排除全部未审核组" },
  },
  gallery: {
    accept: { children: "保留全部新图", title: "保留全部未审核的新图" },
    exclude: { children: "排除全部新图", title: "排除全部未审核的新图" },
  },
};

export function ReviewToolbar() {
  const store = useReviewStore();
  const { history, redoStack } = store;
  const isOnlyPending = store.filter.status === "PENDING";
  const texts = BATCH_TEXTS[store.result?.mode ?? "self"];

  return (
    <div className="sticky top-0 z-10 -mx-1 bg-gray-950 px-1 py-2">
      <div className="flex flex-wrap items-center gap-2">
        <SegmentedControl
          label="审核方式"
          options={VIEWS}
          value={store.reviewMode}
          onChange={store.setReviewMode}
        />
        <Button
          size="sm"
          title="只看待审核的组"
          aria-pressed={isOnlyPending}
          onClick={() => store.setFilter({ status: isOnlyPending ? "ALL" : "PENDING" })}
        >
          仅看待审核
        </Button>
        <Button
          data-repeats
          size="sm"
          title={`撤销 (${UNDO_KEYS})`}
          disabled={history.length === 0}
          onClick={store.undo}
        >
          {`↶ ${history.length}`}
        </Button>
        <Button
          data-repeats
          size="sm"
          title={`重做 (${REDO_KEYS})`}
          disabled={redoStack.length === 0}
          onClick={store.redo}
        >
          {`↷ ${redoStack.length}`}
        </Button>
        <AcceptAllButton {...texts.accept} />
        <Button size="sm" className="text-danger" onClick={store.batchExcludeAll} {...texts.exclude} />
      </div>
      <p className="mt-1.5 text-2xs text-gray-500">
        {`←/→ 切组 · Enter 全屏审核 · A 全保留 · ${UNDO_KEYS} 撤销 · ? 全部快捷键`}
      </p>
    </div>
  );
}

/** A group awaits review because its pictures differ, so to keep one of each is asked about first. */
function AcceptAllButton(texts: { children: string; title: string }) {
  const [askedAbout, setAskedAbout] = useState(0);

  const accept = () => {
    setAskedAbout(0);
    review().batchAcceptAll();
  };
  const askOrAccept = () => {
    const lost = countLostToRecommendations(review().groups, review().decisions);
    if (lost > 0) setAskedAbout(lost);
    else accept();
  };
  return (
    <>
      <Button size="sm" className="ml-auto" onClick={askOrAccept} {...texts} />
      <ConfirmDialog
        danger
        open={askedAbout > 0}
        title={`将排除 ${askedAbout} 张可能不同的图案`}
        confirmText={`排除这 ${askedAbout} 张`}
        onConfirm={accept}
        onCancel={() => setAskedAbout(0)}
      >
        {"每个待审核的组只保留推荐的一张。其余的图并未确认是它的副本，"}
        {"可能是同一系列的不同图案（如换了文字），排除后不会导出。"}
      </ConfirmDialog>
    </>
  );
}
