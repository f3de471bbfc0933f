/*
 * Lets the user choose and adjust the shape of the selected boards. The tiles call `applyKind`,
 * while the slider, the radio buttons, the depth field and the presets call `tune`. The result
 * returns through `shape`, whose kind decides which controls or which note appear below the tiles.
 * Apart from the text being typed into the depth field and its warning, no state is held here.
 */
import { Button, Popover, Radio, Slider, TextField } from "@renderer/components/ui";
import { MAX_CORNER_PERCENT } from "@shared/clip-shape";
import { useState } from "react";
import type { Boards } from "../boards/use-boards";
import { commandKeys } from "../boards/use-keyboard";
import { ToolButton } from "../toolbar/tool-button";
import { ClipTemplatePanel } from "./clip-template-panel";
import { OctagonPresets, RoundedRectPresets } from "./presets";
import { type DrawnKind, fmtPct, MAX_DEPTH_PERCENT, sanitizeDepthInput } from "./rules";
import { ShapePickerIcon } from "./shape-icon";
import type { ShapeTool } from "./use-shape";

/**
 * "custom" is left out because applying it takes the id of a template, which `applyKind` has no
 * way to pass.
 */
const TILES: [DrawnKind, string][] = [
  ["square", "方形"],
  ["circle", "圆形"],
  ["roundedRect", "圆角矩形"],
  ["octagon", "八边形"],
];

/**
 * Notes for the kinds without controls of their own. A circle gets neither controls nor a note.
 */
const NOTES = {
  square: "方形：四角完整保留。圆形、圆角矩形和八边形只能用在正方形的画板上。",
  custom: "自定义模板：保留模板透明的部分。点下面的模板可以更换；删除模板后，用它的画板变回方形。",
};

export function ShapePopover({ shape, boards }: { shape: ShapeTool; boards: Boards }) {
  const { kind, params } = shape;
  const trigger = (
    <ToolButton title="把选中的画板裁成别的形状" disabled={boards.selected.size === 0}>
      <ShapePickerIcon kind={kind} params={params} />
      形状
    </ToolButton>
  );

  return (
    <Popover
      trigger={trigger}
      shortcuts={commandKeys(boards.actions)}
      className="flex max-h-(--radix-popover-content-available-height) w-88 flex-col gap-3 overflow-y-auto p-3 text-xs *:shrink-0"
      onEscapeKeyDown={(event) => {
        // In the name of a preset, Escape ends only the naming.
        if (document.activeElement?.closest("form")) event.preventDefault();
      }}
    >
      <h2 className="font-medium">裁切形状（应用于选中画板）</h2>
      <div className="grid grid-cols-4 gap-2">
        {TILES.map(([kind, label]) => (
          <ShapeTile key={kind} {...{ kind, label, shape }} />
        ))}
      </div>
      {kind === "roundedRect" && <RoundedRectControls shape={shape} />}
      {kind === "octagon" && <OctagonControls shape={shape} />}
      {(kind === "square" || kind === "custom") && <p className="text-gray-500">{NOTES[kind]}</p>}
      <ClipTemplatePanel shape={shape} />
    </Popover>
  );
}

function ShapeTile({ kind, label, shape }: { kind: DrawnKind; label: string; shape: ShapeTool }) {
  // A square is the absence of a shape, so it stays available on every canvas and can take away a
  // shape. The other tiles need a target of equal width and height: at 300 × 400 only the square
  // can be pressed.
  const disabled = kind !== "square" && !shape.targetIsSquare;
  return (
    <Button
      size="sm"
      className="h-12 flex-col gap-0.5 px-0 font-normal"
      title={disabled ? "只能用在正方形的画板上" : undefined}
      aria-pressed={shape.kind === kind}
      disabled={disabled}
      onClick={() => shape.applyKind(kind)}
    >
      <ShapePickerIcon kind={kind} params={shape.params} />
      {label}
    </Button>
  );
}

function RoundedRectControls({ shape }: { shape: ShapeTool }) {
  const { rrRadius } = shape.params;
  return (
    <>
      <Slider
        label="圆角半径"
        max={MAX_CORNER_PERCENT}
        value={rrRadius}
        valueText={`${rrRadius}%`}
        onChange={(rrRadius) => shape.tune({ rrRadius })}
      />
      <RoundedRectPresets shape={shape} />
    </>
  );
}

function OctagonControls({ shape }: { shape: ShapeTool }) {
  // Each control below passes just the value that it changes; `tune` fills in the other, so
  // turning the octagon keeps its depth.
  const { ocDepth, ocRot } = shape.params;
  return (
    <>
      <DepthField depth={ocDepth} onChange={(ocDepth) => shape.tune({ ocDepth })} />
      <div className="flex items-center gap-3">
        <span className="w-12">朝向</span>
        <Radio name="octagon-rotation" checked={ocRot === 0} onChange={() => shape.tune({ ocRot: 0 })}>
          切四角 0°
        </Radio>
        <Radio name="octagon-rotation" checked={ocRot === 45} onChange={() => shape.tune({ ocRot: 45 })}>
          切四边 45°
        </Radio>
      </div>
      <p className="text-gray-500">
        {ocRot === 0
          ? "切四角：深度输 29.29 即为正八边形（相邻八条边等长）"
          : "切四边：恒为正八边形（顶点朝上下左右），深度仅控制整体大小"}
      </p>
      <OctagonPresets shape={shape} />
    </>
  );
}

/** A depth within the range applies as it is typed; a larger one is cut down when the field is left. */
function DepthField({ depth, onChange }: { depth: number; onChange: (percent: number) => void }) {
  // The text while it is being edited, or null when the field shows the real depth. Formatting
  // during typing would turn "29." back into "29", and no decimals could be entered.
  const [draft, setDraft] = useState<string | null>(null);
  // Stays set after the field is left, so that the warning can be read, until the next edit.
  const [wasClamped, setClamped] = useState(false);

  function edit(raw: string): void {
    const text = sanitizeDepthInput(raw);
    setDraft(text);
    setClamped(false);
    // `parseFloat` gives NaN for an empty text, which fails the comparison and leaves the depth
    // alone; `Number` would make it 0. With a limit of 50, typing "60" applies 6 at the first
    // digit and holds back the 60 until the field is left.
    if (Number.parseFloat(text) <= MAX_DEPTH_PERCENT) onChange(Number(text));
  }

  // Runs on blur, which Enter causes as well. Dropping the draft brings back the formatted depth,
  // also when the field was left empty.
  function commit(): void {
    setDraft(null);
    // An untouched field has a null draft, which counts as 0 and ends here. The negated comparison
    // also stops a lone ".", which is NaN.
    if (!(Number(draft) > MAX_DEPTH_PERCENT)) return;
    setClamped(true);
    onChange(MAX_DEPTH_PERCENT);
  }

  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
      切角深度
      <TextField
        size="sm"
        className="-mr-2 w-24"
        aria-label="切角深度"
        inputMode="decimal"
        placeholder="0.00–50.00"
        title="范围 0.00 ~ 50.00（%），最多两位小数；切四角 0° 时输入 29.29 = 正八边形（相邻边等长）"
        invalid={wasClamped}
        value={draft ?? fmtPct(depth)}
        onChange={({ target }) => edit(target.value)}
        onBlur={commit}
        onKeyDown={({ key, currentTarget }) => key === "Enter" && currentTarget.blur()}
      />
      %{wasClamped && <p className="w-full text-danger">只能填 0.00 ~ 50.00，已改为最接近的值</p>}
    </div>
  );
}
