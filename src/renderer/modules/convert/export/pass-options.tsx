// The two passes that may follow over the exported files.

import { Badge, Checkbox, NumberField, Radio, Select } from "@renderer/components/ui";
import { MIN_THRESHOLD_MB } from "@shared/constants/images";
import type { SuperResScale } from "@shared/types";
import { clsx } from "clsx";
import { NARROW_NUMBER } from "../number-field";
import type { Tools } from "../use-tools";
import type { Exporter } from "./use-export";

/**
 * The select shows `scale`, which useSuperRes has already fitted to the model, not
 * `prefs.srScale`. A stored 4 with a model that offers only 2 shows 2, and the stored 4 stays
 * until the user picks another. The scale and mode fields appear only while `srOn` is set.
 */
export function SuperResOption({ tools, superRes }: { tools: Tools; superRes: Exporter["superRes"] }) {
  const { prefs, setPrefs } = tools;
  const { isOnHost, capability, scales, scale } = superRes;
  // On a partner machine `capability` is undefined, so this text would wrongly ask for a setup
  // here. The tooltip and the warning below therefore both test `isOnHost` first.
  const title = capability?.available
    ? `模型：${capability.modelId}（${capability.device}）`
    : "高清放大还不能用，请先到「设置 → 智能功能 → 高清放大」设置";

  return (
    <div className="flex items-center gap-2" title={isOnHost ? "协作模式下使用主机的放大模型" : title}>
      <Checkbox checked={prefs.srOn} onChange={({ target }) => setPrefs({ srOn: target.checked })}>
        高清放大
      </Checkbox>
      {prefs.srOn && (
        <>
          {!isOnHost && !capability?.available && (
            <span className="text-warning">还不能用，请先去「设置」</span>
          )}
          <Select
            size="sm"
            aria-label="放大倍数"
            value={scale}
            onChange={({ target }) => setPrefs({ srScale: Number(target.value) as SuperResScale })}
          >
            {scales.map((scale) => (
              <option key={scale} value={scale}>{`${scale}×`}</option>
            ))}
          </Select>
          <Radio
            name="board-sr-mode"
            checked={prefs.srMode === "upscale"}
            onChange={() => setPrefs({ srMode: "upscale" })}
          >
            仅放大
          </Radio>
          <Radio
            name="board-sr-mode"
            checked={prefs.srMode === "enhance"}
            onChange={() => setPrefs({ srMode: "enhance" })}
          >
            放大+增强
          </Radio>
          <span className="text-gray-500">画面更清晰，尺寸不变</span>
        </>
      )}
    </div>
  );
}

/**
 * `hasShapes` changes only the wording, the colour of the label and the badge. The box stays
 * usable, because exportOptions sends the threshold whatever the shapes are.
 */
export function CompressOption({
  tools: { prefs, setPrefs },
  hasShapes,
}: {
  tools: Tools;
  hasShapes: boolean;
}) {
  // The promise differs with the format: a shaped board needs PNG, where compression works by
  // reducing colours and may miss the threshold, in which case the file stays as it was.
  const title = hasShapes
    ? "有异形的画板只能导出 PNG：压缩靠减少颜色，不一定压得到；压不到的保留原样"
    : "超过阈值的导出文件会被压缩（像素尺寸不变，不一定达标）；未超过的保持原样";

  return (
    <div className="flex items-center gap-1.5" title={title}>
      <Checkbox
        className={clsx(hasShapes && "text-gray-500")}
        checked={prefs.cpOn}
        onChange={({ target }) => setPrefs({ cpOn: target.checked })}
      >
        压缩
      </Checkbox>
      {prefs.cpOn && (
        <>
          <NumberField
            aria-label="压缩阈值"
            size="sm"
            className={clsx("w-12", NARROW_NUMBER)}
            min={MIN_THRESHOLD_MB}
            step={0.5}
            value={prefs.cpMB}
            onChange={(cpMB) => setPrefs({ cpMB })}
          />
          MB
          {hasShapes && <Badge tone="warning">PNG 透明</Badge>}
        </>
      )}
    </div>
  );
}
