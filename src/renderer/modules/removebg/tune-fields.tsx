import { Parameter } from "@renderer/components/tool-page";
import { Select, Slider } from "@renderer/components/ui";
import type { OutputFormat } from "@shared/types";
import type { TuneChoice } from "./rules";

const TEXTS = {
  batch: {
    png: "PNG（保留透明）",
    jpg: "JPG（纯色底）",
  },
  tuner: {
    png: "PNG",
    jpg: "JPG",
  },
};

interface TuneFieldsProps {
  place: keyof typeof TEXTS;
  choice: TuneChoice;
  onChange: (choice: TuneChoice) => void;
}

export function TuneFields({ place, choice, onChange }: TuneFieldsProps) {
  const { alphaCutoff, featherPx, backgroundKind, color, format } = choice;
  const texts = TEXTS[place];
  const isSolid = backgroundKind === "solid";
  const change = (patch: Partial<TuneChoice>) => onChange({ ...choice, ...patch });

  return (
    <>
      <Slider
        label={<SliderLabel>{`阈值 ${alphaCutoff || "自适应"}`}</SliderLabel>}
        title="0 = 自适应；背景没去干净就调高，图案被吃掉就调低"
        className={SLIDER_ROW}
        max={255}
        value={alphaCutoff}
        onChange={(alphaCutoff) => change({ alphaCutoff })}
      />
      <Slider
        label={<SliderLabel>{`羽化 ${featherPx}px`}</SliderLabel>}
        title="数值越大，边缘越柔和；0 = 不羽化"
        className={SLIDER_ROW}
        max={10}
        step={0.5}
        value={featherPx}
        onChange={(featherPx) => change({ featherPx })}
      />
      <div className="flex items-center gap-2">
        <Parameter label="背景">
          <Select
            value={backgroundKind}
            onChange={({ target }) =>
              change({ backgroundKind: target.value as TuneChoice["backgroundKind"] })
            }
          >
            <option value="transparent">透明</option>
            <option value="solid">纯色</option>
          </Select>
        </Parameter>
        {isSolid && (
          <input
            type="color"
            title="背景填充色"
            className="field w-8 cursor-pointer p-0.5"
            value={color}
            onChange={({ target }) => change({ color: target.value })}
          />
        )}
      </div>
      <Parameter label="格式" title={isSolid ? undefined : "透明背景仅支持 PNG"}>
        <Select
          disabled={!isSolid}
          value={isSolid ? format : "png"}
          onChange={({ target }) => change({ format: target.value as OutputFormat })}
        >
          <option value="png">{texts.png}</option>
          <option value="jpg">{texts.jpg}</option>
        </Select>
      </Parameter>
    </>
  );
}

const SLIDER_ROW = "max-w-64 min-w-0 grow basis-36 gap-x-1!";

/** Of one width, or the slider would move under the pointer as its value changes. */
function SliderLabel({ children }: { children: string }) {
  return <span className="block w-18 whitespace-nowrap text-gray-400">{children}</span>;
}
