import { Button, ConfirmDialog, RemovableChip } from "@renderer/components/ui";
import { useHostOnly } from "@renderer/stores/remote-store";
import type { ImageDetail, ImageLabel, LabelSuggestion, LabelWithCount } from "@shared/types";
import { type Dispatch, type SetStateAction, useState } from "react";
import { LabelInput } from "./label-input";
import { percentOf } from "./rules";
import type { Write } from "./use-detail";
import { labelActions, useSuggestions } from "./use-image-labels";

interface DetailLabelsProps {
  detail: ImageDetail;
  libraryLabels: LabelWithCount[];
  query: string;
  onQueryChange: Dispatch<SetStateAction<string>>;
  write: Write;
}

export function DetailLabels({ detail, write, ...input }: DetailLabelsProps) {
  const actions = labelActions(detail.id, input.libraryLabels, write);
  const [toRemove, setToRemove] = useState<ImageLabel | null>(null);

  function confirmRemoval(): void {
    if (toRemove) void actions.remove(toRemove);
    setToRemove(null);
  }

  return (
    <fieldset aria-label="标签" className="flex min-w-0 flex-col gap-2" {...useHostOnly()}>
      <h3 className="font-semibold">标签</h3>
      <div className="flex min-h-6 flex-wrap items-center gap-1.5">
        {detail.labels.map((label) => (
          <LabelChip key={label.labelId} label={label} onRemove={() => setToRemove(label)} />
        ))}
        {detail.labels.length === 0 && <p className="text-xs text-gray-500">暂无标签</p>}
      </div>
      <LabelInput {...input} attached={detail.labels} onAttach={actions.attach} />
      {detail.vectorStatus === "ok" && <Suggestions detail={detail} onAccept={actions.accept} />}
      <ConfirmDialog
        open={toRemove !== null}
        title="移除标签"
        confirmText="移除"
        onConfirm={confirmRemoval}
        onCancel={() => setToRemove(null)}
      >
        {`确认从这张图片移除标签「${toRemove?.name}」？`}
        {toRemove?.source === "ai" && "这是 AI 打上的标签，移除后 AI 会记住不再打错。"}
      </ConfirmDialog>
    </fieldset>
  );
}

function LabelChip({
  label: { name, source, confidence },
  onRemove,
}: {
  label: ImageLabel;
  onRemove: () => void;
}) {
  const isAi = source === "ai";
  return (
    <RemovableChip
      title={name}
      removeLabel={`移除标签 ${name}`}
      removeTitle={
        isAi ? `移除这个 AI 标签（匹配度 ${percentOf(confidence)}）：AI 会记住不再打错` : "移除这个标签"
      }
      onRemove={onRemove}
    >
      {isAi && <span className="mr-1 text-2xs font-semibold text-ai">AI</span>}
      {name}
    </RemovableChip>
  );
}

function Suggestions({
  detail,
  onAccept,
}: {
  detail: ImageDetail;
  onAccept: (suggestion: LabelSuggestion) => void;
}) {
  const { suggestions, failure } = useSuggestions(detail);
  if (failure) return <p className={NOTE}>{`暂无 AI 建议：${failure}`}</p>;
  if (!suggestions) return <p className={NOTE}>AI 建议加载中…</p>;
  if (suggestions.length === 0) return <p className={NOTE}>暂无 AI 建议</p>;

  return (
    <div>
      <p className={NOTE}>AI 建议（点击采纳 · 手动打标后建议更准）</p>
      <div className="mt-1 flex flex-wrap gap-1.5">
        {suggestions.map((suggestion) => (
          <Button
            key={suggestion.labelId}
            pill
            size="sm"
            title={`匹配度 ${percentOf(suggestion.confidence)}`}
            className="h-6 max-w-full border-dashed border-accent font-normal text-ai shadow-none hover:bg-accent-soft"
            onClick={() => onAccept(suggestion)}
          >
            <span className="truncate">{suggestion.name}</span>
            <span className="tabular-nums">{percentOf(suggestion.confidence)}</span>
          </Button>
        ))}
      </div>
    </div>
  );
}

const NOTE = "text-xs text-gray-500";
