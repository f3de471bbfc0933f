import { OnPicture, Picture, PictureTile } from "@renderer/components/pictures";
import { Badge, CopyButton } from "@renderer/components/ui";
import { utcToLocalTime } from "@renderer/lib/format/local-time";
import { toGravomiFileUrl } from "@renderer/lib/pictures/file-url";
import { EXPORT_GROUP_META } from "@shared/infringement-groups";
import type { ImageListItem, InfringementBadgeInfo } from "@shared/types";
import { memo } from "react";
import { infringementTitle, similarityColor, versionOf } from "./rules";

export type OnCellClick = (id: number, click: { shiftKey: boolean }) => void;

interface ImageCellProps {
  item: ImageListItem;
  current: boolean;
  /** Absent outside the select mode. */
  ticked?: boolean;
  similarity?: number;
  badge?: InfringementBadgeInfo;
  onClick: OnCellClick;
}

export const ImageCell = memo(function ImageCell(props: ImageCellProps) {
  const { item, current, ticked, similarity, badge, onClick } = props;
  const code = item.displayCode || item.name;
  const isReused = item.origin === "reuse";
  const reusedAt = isReused && item.placementCreatedAt ? utcToLocalTime(item.placementCreatedAt) : "";
  const src = toGravomiFileUrl(item.thumbPath, versionOf(item));

  return (
    <PictureTile
      label={code}
      // Each reload brings a new item, and by then an import or the inventory may have made the thumbnail.
      picture={
        <Picture
          src={src}
          alt={item.name}
          placeholder="无缩略图"
          optional
          retryKey={item}
          className="size-full"
        />
      }
      current={current}
      ticked={ticked}
      dimmed={item.unavailable === 1}
      topLeft={isReused && <ReuseBadge reusedAt={reusedAt} />}
      topRight={
        <>
          {similarity !== undefined && <SimilarityBadge similarity={similarity} />}
          {badge && <InfringementBadge badge={badge} />}
        </>
      }
      onClick={(event) => onClick(item.id, event)}
    >
      <div className="group/code relative -mt-0.5">
        <p title={code} className="truncate text-center font-mono">
          {code}
        </p>
        <CopyButton
          text={code}
          label="复制货号"
          title="复制货号（上传平台 / 对账用）"
          className="absolute top-0 -right-1 size-5 bg-raised opacity-0 group-hover/code:opacity-100 focus-visible:opacity-100"
        />
      </div>
      <FactsLine item={item} reusedAt={reusedAt} />
    </PictureTile>
  );
});

function FactsLine({ item, reusedAt }: { item: ImageListItem; reusedAt: string }) {
  return (
    <div className="flex items-center gap-1.5 text-2xs whitespace-nowrap text-gray-500">
      <span title={reusedAt ? `复用于 ${reusedAt}` : undefined} className="mr-auto tabular-nums">
        {reusedAt ? `复用 ${reusedAt.slice(5, 10)}` : `${item.width}×${item.height}`}
      </span>
      {item.unavailable === 1 && (
        <span title="已下架：暂不对外使用，可恢复上架" className="rounded bg-selected px-1 text-gray-300">
          已下架
        </span>
      )}
      <VectorMark item={item} />
    </div>
  );
}

export function VectorMark({ item }: { item: Pick<ImageListItem, "vectorStatus"> }) {
  if (item.vectorStatus === "ok") return <span className="text-success">可搜图</span>;
  return <span className="text-warning">待识别</span>;
}

function ReuseBadge({ reusedAt }: { reusedAt: string }) {
  return (
    <OnPicture>
      <Badge tone="reuse" title={reusedAt ? `复用于 ${reusedAt}` : "复用位（纯引用，不占文件）"}>
        复用
      </Badge>
    </OnPicture>
  );
}

function SimilarityBadge({ similarity }: { similarity: number }) {
  const percent = similarity * 100;
  return (
    <Badge
      title={`相似度 ${percent.toFixed(1)}%`}
      style={{ background: similarityColor(similarity), color: "white" }}
    >
      {Math.round(percent)}%
    </Badge>
  );
}

const INFRINGEMENT_TONES = { check: "warning", reject: "danger", unchecked: "neutral" } as const;

function InfringementBadge({ badge }: { badge: InfringementBadgeInfo }) {
  if (badge.exportGroup === "ready") return null;
  return (
    <OnPicture>
      <Badge tone={INFRINGEMENT_TONES[badge.exportGroup]} title={infringementTitle(badge)}>
        {EXPORT_GROUP_META[badge.exportGroup].label}
      </Badge>
    </OnPicture>
  );
}
