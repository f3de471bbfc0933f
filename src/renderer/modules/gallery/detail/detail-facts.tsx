import { inMiB } from "@shared/bytes";
import type { ImageDetail } from "@shared/types";
import type { ReactNode } from "react";
import { VectorMark } from "../grid/image-cell";
import { describeFormat } from "./rules";

export function DetailFacts({ detail }: { detail: ImageDetail }) {
  return (
    <dl className="grid grid-cols-[auto_1fr] gap-x-1 gap-y-0.5 rounded-lg bg-sunken px-3 py-2 text-xs">
      <Fact name="归属：">{`${detail.storeName} / ${detail.categoryName} / ${detail.groupName}`}</Fact>
      <Fact name="尺寸：">{`${describeFormat(detail)} · ${inMiB(detail.sizeBytes, 2)}MB`}</Fact>
      <Fact name="入库：">{detail.importedAt}</Fact>
      <Fact name="原文件：">{detail.originalFilename}</Fact>
      <Fact name="搜图：">
        <VectorMark item={detail} />
      </Fact>
      <Fact name="状态：">
        {detail.unavailable ? <span className="text-warning">已下架（半透明显示，可恢复上架）</span> : "在架"}
      </Fact>
    </dl>
  );
}

function Fact({ name, children }: { name: string; children: ReactNode }) {
  return (
    <>
      <dt className="text-gray-500">{name}</dt>
      <dd className="text-gray-200 wrap-anywhere">{children}</dd>
    </>
  );
}
