/*
 * Holds the upscaling choices of scale, mode and format, and draws the fields that edit them. The
 * hook keeps what the user chose and works out which scale is valid for the present engine. The
 * fields send back patches with just the changed key, which the hook merges, and the same options
 * can be put into one line of text for the confirmation.
 */
import { Parameter } from "@renderer/components/tool-page";
import { Select } from "@renderer/components/ui";
import { SUPERRES_SCALES } from "@shared/constants";
import type { OutputFormat, SuperResMode, SuperResParams, SuperResScale } from "@shared/types";
import { useState } from "react";

type UpscaleOptions = Pick<SuperResParams, "scale" | "mode" | "format">;

const MODE_NAMES: Record<SuperResMode, string> = { upscale: "仅放大", enhance: "放大 + 增强" };

/** A chosen scale that the present engine does not offer gives way to its first. */
export function useUpscaleOptions(offered: readonly SuperResScale[] = []) {
  const [chosen, setChosen] = useState<UpscaleOptions>({ scale: 2, mode: "upscale", format: "png" });
  // An empty list means that the engine has named no scales, so the full set is offered.
  const scales = offered.length > 0 ? offered : SUPERRES_SCALES;
  // With 3 chosen and [2, 4] offered, the result is 2. The choice itself stays 3 in the state, so
  // it returns as soon as an engine offers it.
  const scale = scales.includes(chosen.scale) ? chosen.scale : (scales[0] ?? chosen.scale);
  // Merges into the latest state, so two patches in a row do not undo each other.
  const change = (patch: Partial<UpscaleOptions>) => setChosen((current) => ({ ...current, ...patch }));
  return { options: { ...chosen, scale }, scales, change };
}

/**
 * The starting options read "放大倍数：2×；模式：仅放大；格式：PNG".
 */
export function describeOptions({ scale, mode, format }: UpscaleOptions): string {
  return `放大倍数：${scale}×；模式：${MODE_NAMES[mode]}；格式：${format.toUpperCase()}`;
}

interface OptionFieldsProps {
  options: UpscaleOptions;
  scales: readonly SuperResScale[];
  onChange: (patch: Partial<UpscaleOptions>) => void;
}

/**
 * A select reports strings, so the scale is turned back into a number: the hook looks it up with
 * `includes`, and "4" would not match 4.
 */
export function OptionFields({ options, scales, onChange }: OptionFieldsProps) {
  return (
    <>
      <Parameter label="放大倍数">
        <Select
          value={options.scale}
          onChange={({ target }) => onChange({ scale: Number(target.value) as SuperResScale })}
        >
          {scales.map((scale) => (
            <option key={scale} value={scale}>{`${scale}×`}</option>
          ))}
        </Select>
      </Parameter>
      <Parameter label="模式">
        <Select
          value={options.mode}
          onChange={({ target }) => onChange({ mode: target.value as SuperResMode })}
        >
          <option value="upscale">{MODE_NAMES.upscale}</option>
          <option value="enhance">{MODE_NAMES.enhance}</option>
        </Select>
      </Parameter>
      <Parameter label="格式">
        <Select
          value={options.format}
          onChange={({ target }) => onChange({ format: target.value as OutputFormat })}
        >
          <option value="png">PNG（保留透明）</option>
          <option value="jpg">JPG（白底）</option>
        </Select>
      </Parameter>
    </>
  );
}
