/*
 * Shows the bleed of one session and lets the user change it. The chip states the target size and
 * what will be delivered, and clicking it asks the caller to open or close the editor. The editor
 * reads its values from the session's bleed and sends edits back through `change`, so neither
 * component keeps state of its own.
 */
import { Button, Select } from "@renderer/components/ui";
import { BLEED_EDGES, bleedOutputSize } from "@shared/bleed";
import type { BleedMode, PixelSize } from "@shared/types";
import { ChevronDown } from "lucide-react";
import { PixelField } from "./number-field";
import { formatSize } from "./rules";
import type { SessionBleed } from "./use-session-bleed";

/**
 * Each control hands `change` just the keys it is about: a field one edge, the select the mode,
 * the button four edges at zero. Clearing therefore says nothing about the mode. The cast on the
 * select is unchecked, so the option values must stay valid modes.
 */
export function BleedEditor({ bleed: { spec, change } }: { bleed: SessionBleed }) {
  return (
    <fieldset
      aria-label="出血"
      className="flex flex-wrap items-center justify-end gap-2 text-xs text-gray-400"
    >
      <span className="font-medium text-gray-100">出血</span>
      {BLEED_EDGES.map(({ edge, label }) => (
        // biome-ignore lint/a11y/noLabelWithoutControl: the field is an input
        <label key={edge} className="flex items-center gap-1">
          {label}
          <PixelField placeholder="0" value={spec[edge]} onChange={(pixels) => change({ [edge]: pixels })} />
        </label>
      ))}
      px
      <Select
        size="sm"
        aria-label="出血方式"
        value={spec.mode}
        onChange={({ target }) => change({ mode: target.value as BleedMode })}
      >
        <option value="mirror">镜像</option>
        <option value="extend">拉伸</option>
        <option value="color">纯色</option>
      </Select>
      <Button size="sm" onClick={() => change({ top: 0, right: 0, bottom: 0, left: 0 })}>
        清零
      </Button>
      <span className="text-gray-500">仅本次导出生效，不改品类预设</span>
    </fieldset>
  );
}

interface TargetChipProps {
  target: PixelSize;
  bleed: SessionBleed;
  open: boolean;
  /**
   * Receives the wanted state, the opposite of `open`. The chip looks the same until the caller
   * passes that value back.
   */
  onOpenChange: (open: boolean) => void;
}

/** Says what size will be delivered, and opens the editor. */
export function TargetChip({ target, bleed, open, onOpenChange }: TargetChipProps) {
  const withBleed = bleed.isLeftOut ? "仅成品" : `交付 ${formatSize(bleedOutputSize(target, bleed.spec))}`;
  return (
    <Button
      size="sm"
      aria-expanded={open}
      title={
        bleed.isLeftOut
          ? "本次导出仅成品图（不含出血）；可在底部导出栏切回「含出血」"
          : "点击调整本次导出的出血/预留边"
      }
      onClick={() => onOpenChange(!open)}
    >
      {`目标 ${formatSize(target)} · ${bleed.isAvailable ? withBleed : "无出血"}`}
      <ChevronDown className="size-3.5" />
    </Button>
  );
}
