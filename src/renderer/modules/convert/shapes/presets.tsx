// The user's named settings of the rounded rectangle and the octagon.

import { Button, ConfirmDialog, InlineForm, RemovableChip, TextField } from "@renderer/components/ui";
import { useStoredPreference } from "@renderer/lib/hooks/use-stored-preference";
import { useState } from "react";
import { parseShapePresets, SHAPE_PRESETS_KEY } from "../preferences";
import { fmtPct } from "./rules";
import type { ShapeTool } from "./use-shape";

/**
 * This counts for each shape by itself: two radii and two octagons can be stored side by side. The
 * 2 is also written out in the save titles and in the notice of a full row, so they have to change
 * together with this number.
 */
const MAX_PRESETS = 2;
/** Above the popover from which the question is asked. */
const DIALOG_Z_INDEX = 160;

/**
 * The radius is stored as the same percentage that the slider shows, so it goes back through
 * `tune` without conversion.
 */
export function RoundedRectPresets({ shape: { params, tune } }: { shape: ShapeTool }) {
  const [presets, store] = useShapePresets();
  return (
    <PresetRow
      presets={presets.rr}
      current={{ name: `${params.rrRadius}%`, value: params.rrRadius }}
      describe={({ value }) => `圆角半径 ${value}%`}
      saveTitle="保存当前圆角半径为预设（最多 2 组，可命名）"
      onApply={({ value }) => tune({ rrRadius: value })}
      onChange={(rr) => store({ ...presets, rr })}
    />
  );
}

/**
 * The depth is stored as a fraction but shown and tuned as a percentage. The first depth of
 * 14.6447 is saved as 0.146447 under the name "14.64% · 0°", and applying it multiplies by 100
 * again. Only the text is rounded; the stored depth keeps its precision.
 */
export function OctagonPresets({ shape: { params, tune } }: { shape: ShapeTool }) {
  const [presets, store] = useShapePresets();
  const { ocDepth, ocRot } = params;
  return (
    <PresetRow
      presets={presets.oc}
      current={{ name: `${fmtPct(ocDepth)}% · ${ocRot}°`, cutDepth: ocDepth / 100, rotation: ocRot }}
      describe={({ cutDepth, rotation }) => `切角 ${fmtPct(cutDepth * 100)}% · 朝向 ${rotation}°`}
      saveTitle="保存当前切角深度+朝向为预设（最多 2 组，可命名）"
      onApply={({ cutDepth, rotation }) => tune({ ocDepth: cutDepth * 100, ocRot: rotation })}
      onChange={(oc) => store({ ...presets, oc })}
    />
  );
}

/**
 * Both lists live under one key as one JSON value. Whoever stores must therefore spread `presets`
 * and replace only its own list, or the presets of the other shape are lost.
 */
function useShapePresets() {
  return useStoredPreference(SHAPE_PRESETS_KEY, parseShapePresets, JSON.stringify);
}

interface PresetRowProps<Preset> {
  /**
   * The type of a preset is inferred from this list; `current` is merely checked against it.
   */
  presets: Preset[];
  /** What saving would store, under its default name. */
  current: NoInfer<Preset>;
  describe: (preset: Preset) => string;
  saveTitle: string;
  onApply: (preset: Preset) => void;
  /**
   * Takes the complete new list, not just the preset that was added or removed.
   */
  onChange: (presets: Preset[]) => void;
}

function PresetRow<Preset extends { name: string }>(props: PresetRowProps<Preset>) {
  const { presets, current, describe, saveTitle, onApply, onChange } = props;
  const [isNaming, setNaming] = useState(false);
  // The very object from `presets` that the question is about. Null keeps the dialog closed.
  const [deleting, setDeleting] = useState<Preset | null>(null);
  const isFull = presets.length >= MAX_PRESETS;

  // The name comes after the spread so that it replaces the default one. Blanks alone are trimmed
  // to an empty string, which falls back to `current.name`. The settings are those shown at the
  // moment of saving, not those from when the naming began.
  function save(name: string): void {
    setNaming(false);
    onChange([...presets, { ...current, name: name.trim() || current.name }]);
  }

  // Compares by identity, so of two presets with equal name and settings only the chosen one goes.
  // This needs `presets` to hold the same objects for as long as the dialog is open. `deleting`
  // still has its value here after `setDeleting(null)`, which takes effect with the next render.
  function remove(): void {
    setDeleting(null);
    onChange(presets.filter((preset) => preset !== deleting));
  }

  return (
    <>
      <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
        <span className="w-13">预设</span>
        {presets.map((preset, index) => (
          <RemovableChip key={index} removeLabel="删除预设" onRemove={() => setDeleting(preset)}>
            <button
              type="button"
              title={`应用「${preset.name}」（${describe(preset)}）`}
              onClick={() => onApply(preset)}
            >
              {preset.name}
            </button>
          </RemovableChip>
        ))}
        {isFull && (
          <span className="text-gray-500" title="已存 2 组预设；删除一组后可再保存">
            最多 2 组，删除后可再存
          </span>
        )}
        {!isFull && !isNaming && (
          <Button size="sm" title={saveTitle} onClick={() => setNaming(true)}>
            保存
          </Button>
        )}
      </div>
      {isNaming && <NamingRow defaultName={current.name} onSave={save} onCancel={() => setNaming(false)} />}
      <ConfirmDialog
        open={deleting !== null}
        title="删除预设"
        confirmText="删除"
        danger
        zIndex={DIALOG_Z_INDEX}
        onConfirm={remove}
        onCancel={() => setDeleting(null)}
      >
        {`确认删除预设「${deleting?.name}」？`}
      </ConfirmDialog>
    </>
  );
}

interface NamingRowProps {
  defaultName: string;
  onSave: (name: string) => void;
  onCancel: () => void;
}

function NamingRow({ defaultName, onSave, onCancel }: NamingRowProps) {
  // The default name is only the starting value. The row is mounted anew for each naming, so a
  // cancelled draft does not come back.
  const [name, setName] = useState(defaultName);
  return (
    <InlineForm className="flex items-center gap-2" onSubmit={() => onSave(name)} onCancel={onCancel}>
      <span className="w-13 shrink-0">名称</span>
      <TextField
        size="sm"
        autoFocus
        placeholder="预设名称"
        value={name}
        onFocus={({ target }) => target.select()}
        onChange={({ target }) => setName(target.value)}
      />
      <Button type="submit" size="sm" variant="primary" title="确定保存（Enter）">
        确定
      </Button>
      <Button size="sm" title="取消（Esc）" onClick={onCancel}>
        取消
      </Button>
    </InlineForm>
  );
}
