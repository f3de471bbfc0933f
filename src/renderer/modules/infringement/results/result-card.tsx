import { Badge, Button, Checkbox } from "@renderer/components/ui";
import {
  CATEGORY_LABELS,
  CONCLUSION_META,
  classifyExportGroup,
  cloudFailureOf,
  FINDING_SOURCE_LABELS,
  SIGNAL_LABELS,
} from "@shared/infringement-groups";
import type {
  InfringementCoverage,
  InfringementFinding,
  InfringementResultItem,
  InfringementReview,
} from "@shared/types";
import { clsx } from "clsx";
import type { MouseEvent } from "react";
import { percentText } from "../format";
import { Thumb } from "../thumb";
import { ConclusionChip, CoverageChip, ExportGroupChip, ReviewText } from "./chips";
import type { Selection } from "./use-selection";
import { VerdictButtons } from "./verdict-buttons";

const EDGES = {
  red: "border-l-danger",
  amber: "border-l-warning",
  emerald: "border-l-success",
  grey: "border-l-gray-600",
};
const NOTHING_FOUND: Record<InfringementCoverage, string> = {
  none: "这张图没有经过比对，不代表安全。",
  local_only: "本地风险库没有命中，云端未检测。",
  cloud_only: "云端未返回风险标签，本地未比对。",
  full: "本地与云端均未返回风险标签。",
};
const COMPARISON_PX = 88;

interface ResultCardProps {
  item: InfringementResultItem;
  /** Given in select mode. */
  selection?: Selection;
  onReview: (review: InfringementReview) => void;
}

export function ResultCard({ item, selection, onReview }: ResultCardProps) {
  const isSelected = selection?.shas.has(item.sha256);
  const toggle = () => selection?.toggle(item.sha256);
  const toggleBesideControls = ({ target }: MouseEvent) =>
    target instanceof Element && !target.closest("button, label") && toggle();

  return (
    // biome-ignore lint/a11y: the keyboard has the check box
    <article
      aria-label={item.filename}
      className={clsx(
        "card flex items-start gap-3 border-l-4 p-3",
        EDGES[CONCLUSION_META[item.conclusion].bar],
        selection && "cursor-pointer",
        isSelected && "ring-2 ring-accent",
      )}
      data-repeats={selection && true}
      onClick={toggleBesideControls}
    >
      {selection && <Checkbox aria-label={`选中 ${item.filename}`} checked={isSelected} onChange={toggle} />}
      <Thumb path={item.path} />
      <div className="flex min-w-0 flex-1 flex-col gap-2 text-xs wrap-anywhere">
        <Headline item={item} />
        <Evidence item={item} />
      </div>
      <div className="flex flex-col gap-1.5">
        <VerdictButtons review={item.review} onChoose={onReview} />
        {item.review !== "unreviewed" && (
          <Button size="sm" variant="ghost" onClick={() => onReview("unreviewed")}>
            撤销确认
          </Button>
        )}
      </div>
    </article>
  );
}

function Headline({ item }: { item: InfringementResultItem }) {
  return (
    <div className="flex flex-wrap items-center gap-1.5">
      <h3 title={item.path} className="mr-1 truncate text-sm font-medium">
        {item.filename}
      </h3>
      <ConclusionChip conclusion={item.conclusion} />
      <CoverageChip coverage={item.coverage} />
      <ExportGroupChip group={classifyExportGroup(item)} />
      {item.fromCache && <Badge>沿用上次结果</Badge>}
      {item.cloudCalled && !cloudFailureOf(item) && <Badge>已云审</Badge>}
      {item.review === "safe" ? (
        <Badge tone="success">人工判定误报 · 计入可上架</Badge>
      ) : (
        <ReviewText review={item.review} />
      )}
    </div>
  );
}

function Evidence({ item: { path, coverage, findings, signals } }: { item: InfringementResultItem }) {
  if (findings.length > 0)
    return findings.map((finding, index) => <Finding key={index} finding={finding} path={path} />);
  if (signals.length > 0) {
    return signals.map(({ type, label, detail }, index) => (
      <p key={index} className="flex gap-1.5 text-gray-300">
        <Badge tone="warning">{SIGNAL_LABELS[type]}</Badge>
        {detail ? `${label} · ${detail}` : label}
      </p>
    ));
  }
  return <p className="text-gray-500">{NOTHING_FOUND[coverage]}</p>;
}

function Finding({ finding, path }: { finding: InfringementFinding; path: string }) {
  const { category, similarity, confidence, entryDesc, entryImage, entryTitle, description } = finding;
  return (
    <div className="flex items-start gap-4 rounded-md bg-hover p-2 text-gray-400">
      <div className="flex min-w-0 flex-1 flex-col gap-1.5">
        <p className="flex flex-wrap items-center gap-x-2">
          <ConclusionChip conclusion={finding.riskLevel} />
          <span>{FINDING_SOURCE_LABELS[finding.source]}</span>
          {category !== "other" && <span>{`类型：${CATEGORY_LABELS[category]}`}</span>}
          <span className="font-medium text-gray-100">{finding.label}</span>
          {similarity !== null && <span>{`相似度 ${percentText(similarity, 1)}`}</span>}
          {confidence !== null && <span>{`置信度 ${confidence.toFixed(0)}%`}</span>}
        </p>
        {entryDesc && (
          <p className="rounded bg-warning/10 px-2 py-1 text-gray-200">{`可能侵权原因：${entryDesc}`}</p>
        )}
        {description && <p>{description}</p>}
        {entryTitle && !entryImage && <p>{`命中库条目：${entryTitle}`}</p>}
      </div>
      {entryImage && (
        <div className="flex shrink-0 items-center gap-2 text-2xs">
          <Captioned path={path} caption="待检图" />
          <span className="pb-5">相似 →</span>
          <Captioned path={entryImage} caption={`风险库：${entryTitle || "参考图"}`} />
        </div>
      )}
    </div>
  );
}

function Captioned({ path, caption }: { path: string; caption: string }) {
  return (
    <figure style={{ width: COMPARISON_PX }}>
      <Thumb path={path} size={COMPARISON_PX} />
      <figcaption title={caption} className="mt-1 truncate text-center">
        {caption}
      </figcaption>
    </figure>
  );
}
