/*
 * Puts the page together and holds what its parts share. `useLabels` supplies the labels, and the
 * query hook turns them into the rows to draw, while the total and the AI summary are taken from
 * the full list. The editors and the AI run are kept here, above the list and the panel, so they
 * outlast a change of rows or the closing of the panel. A newly created label passes through
 * `showNewLabel`, which changes the query and the editors together.
 */
import { TopBar } from "@renderer/components/top-bar";
import { ListPlaceholder, Notice } from "@renderer/components/ui";
import { useCapabilityStore } from "@renderer/stores/capability-store";
import { useIsPartnerMachine } from "@renderer/stores/remote-store";
import { textModeCtx } from "@shared/label-terms";
import type { Label } from "@shared/types";
import { type ReactNode, useState } from "react";
import { AiPanel, AiPanelToggle } from "./ai-panel";
import { CreateForm } from "./create-form";
import { FilterBar } from "./filter-bar";
import { LabelList } from "./label-list";
import { describeReadiness } from "./rules";
import { ShowMore } from "./show-more";
import { useAiRun } from "./use-ai-run";
import { useEditors } from "./use-editors";
import { useLabelQuery } from "./use-label-query";
import { type LabelsData, useLabels } from "./use-labels";

export function LabelsPage() {
  const { state, labels, settings, reload, actions } = useLabels();
  // `rows` is only the part drawn so far, and `remaining` is how many more match: 120 labels give
  // 50 and 70 at first.
  const { query, rows, remaining, showMore, changeQuery } = useLabelQuery(labels);
  const aiRun = useAiRun({ settings, reload });
  const editors = useEditors();
  const [isAiPanelOpen, setAiPanelOpen] = useState(false);
  // Undefined for as long as the store has no status, and handed on like that to the panel and
  // `textModeCtx`.
  const capability = useCapabilityStore(({ status }) => status?.embedding);
  const textMode = textModeCtx(capability);
  const isPartner = useIsPartnerMachine();

  // The teaching panel is drawn inside the label's row, so the row has to be listed for it to
  // show. Dropping the filter and searching for the name brings it in, and newest first puts it
  // ahead of older labels that match too.
  function showNewLabel({ id, name }: Label): void {
    changeQuery({ filter: "all", search: name, sort: "created-desc" });
    editors.openTeach(id, "exemplar");
  }

  return (
    <div className="flex h-full flex-col">
      <TopBar left="标签管理" />
      <div className="flex-1 overflow-y-auto [scrollbar-gutter:stable]">
        <div className="flex max-w-6xl flex-col gap-4 px-6 pt-4 pb-6">
          {isPartner && (
            <Notice tone="warning">已连接到主机：主机的标签不在这里显示，请在主机上查看和修改。</Notice>
          )}
          <p className="text-xs text-gray-400">
            {
              "标签与「店铺→品类→分组」互不相干：分组管归档位置，标签管跨组属性。与画面无关的标签请设为「纯手动」；"
            }
            {"画面内容类标签可以让 AI 自动给相似图片贴标——教它一次，后面它自己干。"}
          </p>
          <Toolbar
            create={<CreateForm onCreate={(name) => actions.create(name, showNewLabel)} />}
            filters={
              <FilterBar
                query={query}
                onChange={changeQuery}
                shownCount={rows.length}
                labelCount={labels.length}
              />
            }
            aiToggle={
              <AiPanelToggle
                summary={describeReadiness(labels, textMode)}
                isRunning={aiRun.task.isRunning}
                open={isAiPanelOpen}
                onOpenChange={setAiPanelOpen}
              />
            }
          />
          {isAiPanelOpen && <AiPanel run={aiRun} capability={capability} actions={actions} />}
          {rows.length > 0 ? (
            <LabelList rows={rows} labels={labels} textMode={textMode} editors={editors} actions={actions} />
          ) : (
            <NoRows state={state} hasLabels={labels.length > 0} onRetry={reload} />
          )}
          {remaining > 0 && <ShowMore remaining={remaining} onShowMore={showMore} />}
        </div>
      </div>
    </div>
  );
}

/** The toggle stands beside the filters. A small window has room for it only beside the form above them. */
function Toolbar({ create, filters, aiToggle }: Record<"create" | "filters" | "aiToggle", ReactNode>) {
  // Below `xl` the toggle sits in row 1 beside the form, and the filters span both columns under
  // them. From `xl` on the filters keep to column 1, which frees the place in row 2 that the
  // toggle moves to.
  return (
    <div className="grid grid-cols-[minmax(0,1fr)_auto] gap-x-4 gap-y-3">
      {create}
      <div className="col-span-2 xl:col-span-1 xl:col-start-1">{filters}</div>
      <div className="col-start-2 row-start-1 flex xl:row-start-2">{aiToggle}</div>
    </div>
  );
}

function NoRows({
  state,
  hasLabels,
  onRetry,
}: {
  state: LabelsData["state"];
  hasLabels: boolean;
  onRetry: () => void;
}) {
  // When there are labels and none is shown, the query is the reason, so no retry is offered. With
  // no labels at all, `state` lets the placeholder tell a failed load from an empty library.
  if (hasLabels) return <p className="py-16 text-center text-gray-500">没有符合筛选条件的标签。</p>;
  return (
    <ListPlaceholder state={state} title="还没有标签" retryText="重新加载标签" onRetry={onRetry}>
      {"从图库开始：给任意图片贴第一个标签（详情面板或「整理图片」），它就会出现在这里。"}
      {"之后想省事，再把画面内容类标签交给 AI——贴几张示例图教它，或写一句话描述。"}
    </ListPlaceholder>
  );
}
