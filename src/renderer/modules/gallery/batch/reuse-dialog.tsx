import { StoreCategoryGroupPicker } from "@renderer/components/structure";
import { Badge, Button, Checkbox, Dialog } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import type { ReusePrecheckItem } from "@shared/types";
import { type ReactNode, useState } from "react";
import { useReuse, type Verdicts } from "./use-reuse";

const REASONS_WHEN_FOLDED = 5;

interface ReuseDialogProps {
  /** In the order in which they are to be numbered. */
  imageIds: number[];
  onDone: () => void;
  onClose: () => void;
}

export function ReuseDialog({ imageIds, onDone, onClose }: ReuseDialogProps) {
  const reuse = useReuse(imageIds, () => {
    onDone();
    onClose();
  });
  const { verdicts, usableCount, submission } = reuse;
  const progress = reuse.failure ? `预检失败：${reuse.failure}` : "预检中…";
  const canSubmit = usableCount > 0 && !submission.isPending;

  const buttons = (
    <>
      <Button disabled={submission.isPending} onClick={onClose}>
        取消
      </Button>
      <Button
        variant="primary"
        className="enabled:bg-reuse enabled:hover:bg-reuse/85"
        title={
          usableCount > 0 ? `将为 ${formatCount(usableCount)} 张图片在目标分组下生成货号` : "没有可复用的图片"
        }
        disabled={!canSubmit}
        onClick={submission.start}
      >
        {submission.isPending ? "复用中…" : `确认复用（${formatCount(usableCount)} 张）`}
      </Button>
    </>
  );

  return (
    <Dialog
      open
      title={`复用 ${formatCount(imageIds.length)} 张图片到其他店铺`}
      widthPx={560}
      footer={buttons}
      onSubmit={canSubmit ? submission.start : undefined}
      onClose={() => submission.isPending || onClose()}
    >
      <div className="px-5 pb-3">
        <p className="text-xs text-gray-400">
          复用不会复制文件：图片在本店目录仍只有一份，目标店铺下生成一条引用并分配新货号，导出时才按货号生成文件。
        </p>
        <h3 className="mt-2 mb-1 font-medium">目标位置</h3>
        <StoreCategoryGroupPicker layout="stack" value={reuse.target} onChange={reuse.setTarget} />
      </div>
      <div className="flex min-h-16 flex-col gap-2 overflow-y-auto px-5 text-xs">
        {!verdicts ? (
          <p className="flex h-16 items-center justify-center rounded-lg border border-dashed border-gray-700 text-gray-500">
            {reuse.hasTarget ? progress : "选择目标 店铺 / 品类 / 分组 后自动预检。"}
          </p>
        ) : (
          <PrecheckResult verdicts={verdicts}>
            <Checkbox
              checked={reuse.isWarnedConfirmed}
              onChange={(event) => reuse.confirmWarned(event.target.checked)}
            >
              我已确认这些不是重复图，一并复用
            </Checkbox>
          </PrecheckResult>
        )}
      </div>
    </Dialog>
  );
}

/** The children stand under the warnings. */
function PrecheckResult({
  verdicts: { allow, warn, block },
  children,
}: {
  verdicts: Verdicts;
  children: ReactNode;
}) {
  return (
    <>
      <div className="flex gap-2">
        <Badge tone="success">可直接复用 {formatCount(allow.length)}</Badge>
        {warn.length > 0 && <Badge tone="warning">需确认 {formatCount(warn.length)}</Badge>}
        {block.length > 0 && <Badge tone="danger">拦截 {formatCount(block.length)}</Badge>}
      </div>
      {block.length > 0 && (
        <section>
          <h3 className="font-medium text-danger">以下图片不能复用到这家店：</h3>
          <ReasonList items={block} />
        </section>
      )}
      {warn.length > 0 && (
        <section className="pb-1">
          <h3 className="font-medium text-warning">以下图片在目标范围内存在相似图，请确认非重复：</h3>
          <ReasonList items={warn} />
          {children}
        </section>
      )}
    </>
  );
}

function ReasonList({ items }: { items: ReusePrecheckItem[] }) {
  const [isUnfolded, setUnfolded] = useState(false);
  return (
    <div className="py-1">
      <ul className="list-disc pl-4 text-gray-400 wrap-anywhere marker:text-gray-600">
        {(isUnfolded ? items : items.slice(0, REASONS_WHEN_FOLDED)).map(({ imageId, reason }) => (
          <li key={imageId}>{reason}</li>
        ))}
      </ul>
      {items.length > REASONS_WHEN_FOLDED && (
        <Button variant="link" aria-expanded={isUnfolded} onClick={() => setUnfolded(!isUnfolded)}>
          {isUnfolded ? "收起" : `展开全部 ${formatCount(items.length)} 条`}
        </Button>
      )}
    </div>
  );
}
