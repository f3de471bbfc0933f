/*
 * Draws a label as a row with its colour, name, status, image counts and controls, and shows an
 * editor wherever `openOn` names this label's id. The shared `editors` know which label each
 * editor is open on, so a row keeps no open state of its own. Renaming takes the place of the
 * name, merging takes the place of the controls, and teaching and deleting are added after the
 * row's main line.
 */
import { Badge, Button, IconButton, Menu, MenuItem } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import { useFocusOnClose } from "@renderer/lib/hooks/use-focus-on-close";
import { labelStatus, labelStatusMeta } from "@shared/label-terms";
import { Ellipsis } from "lucide-react";
import { flushSync } from "react-dom";
import { DeleteDialog, MergeForm, RenameForm } from "./row-editors";
import type { LabelRowProps } from "./row-props";
import { teachModeOf } from "./rules";
import { TeachPanel } from "./teach-panel";

/**
 * A label without a colour gets an undefined inline background, so the grey of the class shows
 * instead.
 */
export function LabelRow(props: LabelRowProps) {
  const { label, textMode, editors } = props;
  const { openOn } = editors;

  return (
    // The browser skips the rows that are out of view.
    <li className="[contain-intrinsic-size:auto_44px] [content-visibility:auto]">
      <div className="flex h-11 items-center gap-3 pr-2 pl-4 hover:bg-hover">
        <span
          title={label.color ?? "无颜色"}
          className="size-2.5 shrink-0 rounded-full bg-gray-600"
          style={{ backgroundColor: label.color ?? undefined }}
        />
        {openOn.rename === label.id ? (
          <RenameForm {...props} />
        ) : (
          <span title={label.name} className="truncate font-medium">
            {label.name}
          </span>
        )}
        <StatusBadge label={label} textMode={textMode} />
        <span className="ml-auto shrink-0 text-xs text-gray-500 tabular-nums">
          {`手动 ${formatCount(label.manualImageCount)} · AI ${formatCount(label.aiImageCount)} · 共 ${formatCount(label.imageCount)}`}
        </span>
        <RowControls {...props} />
      </div>
      {openOn.teach === label.id && <TeachPanel {...props} />}
      {openOn.delete === label.id && <DeleteDialog {...props} />}
    </li>
  );
}

function StatusBadge({ label, textMode }: Pick<LabelRowProps, "label" | "textMode">) {
  const meta = labelStatusMeta(labelStatus(label, textMode), label, textMode);
  return (
    <Badge tone={meta.cls} title={meta.title}>
      {meta.label}
    </Badge>
  );
}

function RowControls(props: LabelRowProps) {
  const { label, textMode, editors } = props;
  const { id } = label;
  const status = labelStatus(label, textMode);
  const isTeaching = editors.openOn.teach === id;
  const isMerging = editors.openOn.merge === id;
  const teachButton = useFocusOnClose<HTMLButtonElement>(isTeaching);
  // Renaming and merging both start from the menu, so its button is the one to focus when either
  // ends. During a merge the button is off the page, because the form replaces all the controls.
  const menuButton = useFocusOnClose<HTMLButtonElement>(isMerging || editors.openOn.rename === id);

  // `flushSync` renders the opened panel before the scroll that follows. Without it the row would
  // still be measured at its closed height, and the panel could stay out of view.
  function toggleTeachPanel(): void {
    if (isTeaching) editors.close("teach", id);
    else flushSync(() => editors.openTeach(id, teachModeOf(status)));
    // The panel of a row at the foot of the window would open out of sight.
    teachButton.current?.closest("li")?.scrollIntoView({ block: "nearest" });
  }

  // This return has to come after the hooks above, as React needs the same hooks in the same order
  // on each render.
  if (isMerging) return <MergeForm {...props} />;
  return (
    <div className="flex shrink-0 gap-1">
      <Button
        ref={teachButton}
        size="sm"
        className="w-15"
        title={status === "manual" ? "让 AI 学会自动给相似图片打这个标签" : "查看 / 修改这个标签的教法"}
        aria-expanded={isTeaching}
        onClick={toggleTeachPanel}
      >
        {status === "manual" ? "教 AI" : "改教法"}
      </Button>
      <Menu trigger={<IconButton ref={menuButton} icon={Ellipsis} label="更多操作" />}>
        <MenuItem onSelect={() => editors.open("rename", id)}>改名</MenuItem>
        <MenuItem onSelect={() => editors.open("merge", id)}>合并到…</MenuItem>
        <MenuItem danger onSelect={() => editors.open("delete", id)}>
          删除
        </MenuItem>
      </Menu>
    </div>
  );
}
