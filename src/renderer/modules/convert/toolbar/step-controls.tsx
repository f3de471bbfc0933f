/*
 * Scales and rotates the selected boards in steps, and scales them to a typed percentage. Both
 * step controls share `StepGroup`, which has a button on each side of an editable step size. The
 * buttons change boards through `withSelected`, whereas the size goes to the preferences and
 * changes no board. The percentage field shows the first selected board's scale, but what is typed
 * there goes to the whole selection.
 */
import { NumberField, TextField } from "@renderer/components/ui";
import type { PixelSize } from "@shared/types";
import { clsx } from "clsx";
import type { KeyboardEvent, MouseEvent } from "react";
import { applyPercentScale, applyRotation, applyStepScale, scalePercent } from "../boards/operations";
import type { Boards } from "../boards/use-boards";
import { NARROW_NUMBER } from "../number-field";
import { ROTATE_STEP_RANGE, SCALE_STEP_RANGE } from "../preferences";
import type { Tools } from "../use-tools";
import { ToolButton } from "./tool-button";

interface StepControlProps {
  boards: Boards;
  tools: Tools;
}

export function ScaleSteps({
  boards: { selectedItems, actions },
  tools,
  target,
}: StepControlProps & { target: PixelSize }) {
  const { scaleStepPct } = tools.prefs;
  const [first] = selectedItems;

  // Applies on Enter only. An empty field counts as 0, so the test for more than 0 rejects it
  // together with negative numbers and NaN.
  function jump({ key, currentTarget }: KeyboardEvent<HTMLInputElement>): void {
    const percent = Number(currentTarget.value);
    if (key !== "Enter" || !(percent > 0)) return;
    actions.withSelected((item) => applyPercentScale(item, percent), "scale-set");
    currentTarget.blur();
  }

  return (
    <>
      <StepGroup
        down={{ label: "−", title: `相对入板大小缩小 ${scaleStepPct}%` }}
        up={{ label: "+", title: `相对入板大小放大 ${scaleStepPct}%` }}
        inputTitle="缩放步进（%，相对入板大小；精度 0.1，回车应用）"
        value={scaleStepPct}
        range={SCALE_STEP_RANGE}
        disabled={!first}
        onStep={(direction) =>
          actions.withSelected((item) => applyStepScale(item, target, direction, scaleStepPct), "scale-step")
        }
        onCommit={(scaleStepPct) => tools.setPrefs({ scaleStepPct })}
      />
      <TextField
        type="number"
        size="sm"
        // Typed text gives way whenever the value that it stands for changes.
        key={`${first?.id}:${first?.scaleX}:${first?.baseScaleX}`}
        className={clsx("ml-1 w-10", NARROW_NUMBER)}
        placeholder="%"
        title="相对入板大小的比例（100 = 入板或最近一次 Cover/Contain 后的大小；回车直接跳转到精确值；拉伸图保持相对拉伸比）"
        defaultValue={first && scalePercent(first)}
        onKeyDown={jump}
      />
      <span className="px-0.5 text-gray-500">%</span>
    </>
  );
}

/**
 * With Shift the turn is 90° whatever the step size. The direction carries the sign: at a step of
 * 45 the left button turns by -45, and with Shift by -90.
 */
export function RotationSteps({ boards: { selected, actions }, tools }: StepControlProps) {
  const { rotateStepDeg } = tools.prefs;
  return (
    <StepGroup
      down={{ label: "↺", title: `左旋 ${rotateStepDeg}°（Shift+点击 = 左旋 90°）` }}
      up={{ label: "↻", title: `右旋 ${rotateStepDeg}°（Shift+点击 = 右旋 90°）` }}
      inputTitle="旋转步进（度；默认 45，精度 0.1，回车应用）"
      value={rotateStepDeg}
      range={ROTATE_STEP_RANGE}
      disabled={selected.size === 0}
      onStep={(direction, { shiftKey }) =>
        actions.withSelected(
          (item) => applyRotation(item, direction * (shiftKey ? 90 : rotateStepDeg)),
          "rotate",
        )
      }
      onCommit={(rotateStepDeg) => tools.setPrefs({ rotateStepDeg })}
    />
  );
}

interface StepGroupProps {
  down: { label: string; title: string };
  up: { label: string; title: string };
  inputTitle: string;
  /** The size of a step, which can be changed while the buttons are disabled too. */
  value: number;
  range: { min: number; max: number };
  disabled: boolean;
  /**
   * The click is passed along so that the caller can look at its modifier keys.
   */
  onStep: (direction: 1 | -1, click: MouseEvent) => void;
  /**
   * Receives the size rounded to one decimal: 12.34 becomes 123.4, then 123, then 12.3.
   */
  onCommit: (value: number) => void;
}

function StepGroup({ down, up, inputTitle, value, range, disabled, onStep, onCommit }: StepGroupProps) {
  // Builds both buttons, so that they differ only in label, title and the sign given to `onStep`.
  const button = ({ label, title }: typeof up, direction: 1 | -1) => (
    <ToolButton
      className="h-full w-6 text-sm"
      title={title}
      disabled={disabled}
      onClick={(click) => onStep(direction, click)}
    >
      {label}
    </ToolButton>
  );

  return (
    <div className="flex h-7 items-center rounded-md border border-gray-700/80 bg-raised">
      {button(down, -1)}
      <NumberField
        {...range}
        size="sm"
        step={0.1}
        className={clsx(
          "h-full w-9 rounded-none border-y-0 not-focus-visible:border-gray-800",
          NARROW_NUMBER,
        )}
        title={inputTitle}
        value={value}
        onChange={(typed) => onCommit(Math.round(typed * 10) / 10)}
      />
      {button(up, 1)}
    </div>
  );
}
