/*
 * Lists the custom clip templates and lets the user upload, apply or delete one. The templates and
 * all actions come from `shape`; the panel's own state is just which template is asking whether to
 * be deleted. A click on a thumbnail applies it at once, whereas the delete button first swaps the
 * thumbnail for a question, and only a yes reaches `shape.deleteTemplate`. A note takes the place
 * of the grid while templates cannot be used, are loading or do not exist.
 */
import { Button, IconButton } from "@renderer/components/ui";
import { toGravomiFileUrl } from "@renderer/lib/pictures/file-url";
import type { ClipTemplate } from "@shared/types";
import { clsx } from "clsx";
import { X } from "lucide-react";
import { useState } from "react";
import type { ShapeTool } from "./use-shape";
import type { Templates } from "./use-templates";

export function ClipTemplatePanel({ shape }: { shape: ShapeTool }) {
  const { list, canUse, uploading } = shape.templates;
  // One id is enough, so at most one template asks at a time: opening a second question closes the
  // first.
  const [confirmingId, setConfirmingId] = useState<number | null>(null);
  const note = noteFor(shape.templates);

  // The question closes on either answer, before the deletion is done, because that is not awaited
  // here.
  function answer(id: number, deletes: boolean): void {
    setConfirmingId(null);
    if (deletes) void shape.deleteTemplate(id);
  }

  // Uploading needs `canUse`, since a template must match the preset size of the category. The
  // button is also off during an upload, which prevents a second one from being started with it.
  return (
    <section className="flex flex-col gap-2 border-t pt-3">
      <header className="flex items-center justify-between">
        <h3 className="font-medium">自定义模板</h3>
        <Button
          size="sm"
          disabled={!canUse || uploading}
          title={
            canUse
              ? "上传 PNG/SVG 模板（中间形状透明、周围有色；尺寸须等于品类预设）"
              : "先退出编辑，在顶部选择带预设尺寸的店铺与品类"
          }
          onClick={shape.uploadTemplate}
        >
          {uploading ? "上传中…" : "上传模板"}
        </Button>
      </header>
      {note ? (
        <p className="text-gray-500">{note}</p>
      ) : (
        <ul className="grid grid-cols-3 gap-2">
          {list.map((template) => (
            <li
              key={template.id}
              className={clsx(
                "relative rounded-md border p-1",
                template.id === shape.activeTemplateId && "border-accent bg-accent-soft",
              )}
            >
              {template.id === confirmingId ? (
                <DeleteQuestion onAnswer={(deletes) => answer(template.id, deletes)} />
              ) : (
                <Thumbnail
                  template={template}
                  onApply={() => shape.applyTemplate(template.id)}
                  onDelete={() => setConfirmingId(template.id)}
                />
              )}
              <p className="mt-1 truncate text-center text-2xs text-gray-400" title={template.name}>
                {template.name}
              </p>
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}

/**
 * The order matters. Being unable to use templates outranks loading, and loading outranks the
 * list, so entries already in the list stay hidden while it loads. Null, which shows the grid,
 * needs at least one template.
 */
function noteFor({ canUse, loading, list }: Templates): string | null {
  if (!canUse) return "自定义模板的尺寸要和品类一样：请先退出编辑，在顶部选择带预设尺寸的店铺与品类。";
  if (loading) return "加载中…";
  if (list.length > 0) return null;
  return "暂无模板。上传「中间形状透明、周围有色」的 PNG/SVG（尺寸须等于品类预设），点击模板即可应用到选中画板。";
}

interface ThumbnailProps {
  template: ClipTemplate;
  onApply: () => void;
  onDelete: () => void;
}

/**
 * The delete button is a sibling of the large button, not inside it, so a click on it does not
 * also apply the template. The dark ground makes the white part of the mask, which the export
 * keeps, stand out.
 */
function Thumbnail({ template: { name, width, height, maskPath }, onApply, onDelete }: ThumbnailProps) {
  return (
    <>
      <button
        type="button"
        title={`应用「${name}」到选中画板（${width}×${height}；白色区域 = 导出保留）`}
        className="block h-16 w-full rounded bg-[#18181b] p-1.5"
        onClick={onApply}
      >
        <img
          src={toGravomiFileUrl(maskPath)}
          alt={name}
          decoding="async"
          className="size-full object-contain"
        />
      </button>
      <span className="absolute top-1 right-1 flex rounded-md bg-raised/85">
        <IconButton icon={X} size="xs" label="删除模板（用它的画板会变回方形）" onClick={onDelete} />
      </span>
    </>
  );
}

/**
 * It has the same height as the thumbnail that it replaces, so the grid does not jump. The focus
 * starts on the cancel button, so pressing Enter straight away deletes nothing.
 */
function DeleteQuestion({ onAnswer }: { onAnswer: (deletes: boolean) => void }) {
  return (
    <div className="flex h-16 flex-col items-center justify-center gap-1.5">
      删除该模板？
      <div className="flex gap-1">
        <Button size="sm" variant="danger" className="px-1.5" onClick={() => onAnswer(true)}>
          删除
        </Button>
        <Button size="sm" className="px-1.5" autoFocus onClick={() => onAnswer(false)}>
          取消
        </Button>
      </div>
    </div>
  );
}
