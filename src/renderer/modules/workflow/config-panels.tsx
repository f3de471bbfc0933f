/*
 * Draws the settings of one workflow node, with the panel looked up by module id. The panels hold
 * no state: each reads the node's configuration, fills in defaults for display, and sends back
 * just the fields that change. The caller merges these, so fields belonging to a hidden part of a
 * panel are kept. Deduplication, conversion and import share one target picker, which ties the
 * chosen ids to the library they came from.
 */
import { StoreCategoryGroupPicker } from "@renderer/components/structure";
import { Checkbox, NumberField, Radio, Select } from "@renderer/components/ui";
import { useHostUrl } from "@renderer/stores/remote-store";
import { useRecognisesInCloud } from "@renderer/stores/settings-store";
import { localCheckLabel } from "@shared/infringement-groups";
import type {
  ConvertNodeConfig,
  DedupeNodeConfig,
  InfringementNodeConfig,
  PixelSize,
  WorkflowModuleId,
  WorkflowNodeDef,
  WorkflowTarget,
} from "@shared/types";
import type { ComponentType, ReactNode } from "react";

/**
 * The configuration is typed loosely for all modules; each panel narrows it to its own fields,
 * every one of which may be absent.
 */
interface PanelProps {
  config: WorkflowNodeDef["config"];
  /** Merges the fields into the configuration; one that is undefined is not stored. */
  onChange: (fields: WorkflowNodeDef["config"]) => void;
}

/** The other modules run with their defaults. */
export const CONFIG_PANELS: Partial<Record<WorkflowModuleId, ComponentType<PanelProps>>> = {
  dedupe: DedupePanel,
  infringement: InfringementPanel,
  convert: ConvertPanel,
  import: ImportPanel,
};

/**
 * A missing `galleryDedupe` counts as on, so the first click on a new node stores false. Unticking
 * hides the picker but leaves the chosen target in the configuration, and ticking again brings it
 * back.
 */
function DedupePanel({ config, onChange }: PanelProps) {
  const { galleryDedupe = true }: Partial<DedupeNodeConfig> = config;
  return (
    <>
      <Checkbox checked={galleryDedupe} onChange={() => onChange({ galleryDedupe: !galleryDedupe })}>
        图库去重（保留图与图库比对，防止与已上架素材撞车）
      </Checkbox>
      {galleryDedupe && (
        <>
          <p className="text-gray-400">目标店铺 / 品类（不选则由决策时人工指定）</p>
          <TargetPicker config={config} onChange={onChange} />
        </>
      )}
    </>
  );
}

/**
 * The defaults are for display until something is clicked: a node without these fields shows the
 * local check on and the cloud check off. For the high risk choice `policy` wins, then
 * `onHighRisk`, then "block". A new choice is written to `policy`, so from then on `onHighRisk` no
 * longer counts.
 */
function InfringementPanel({ config, onChange }: PanelProps) {
  const { local = true, cloud = false, policy, onHighRisk }: Partial<InfringementNodeConfig> = config;
  const recognisesInCloud = useRecognisesInCloud();
  return (
    <>
      <Checkbox checked={local} onChange={() => onChange({ local: !local })}>
        {localCheckLabel(recognisesInCloud)}
      </Checkbox>
      <Checkbox checked={cloud} onChange={() => onChange({ cloud: !cloud })}>
        云端内容安全检测（阿里云 · 按次计费）
      </Checkbox>
      <Line label="检出高风险时：">
        <Select
          size="sm"
          aria-label="检出高风险时"
          value={policy ?? onHighRisk ?? "block"}
          onChange={(event) => onChange({ policy: event.target.value })}
        >
          <option value="block">阻断，等人工复核</option>
          <option value="auto-remove">自动剔除</option>
        </Select>
      </Line>
    </>
  );
}

function ConvertPanel({ config, onChange }: PanelProps) {
  // The presence of `customTarget` is itself the choice of size source; there is no separate flag.
  // `jpgQuality` stays in the configuration while PNG is selected, though its field is hidden.
  const { customTarget, format = "png", jpgQuality = 90 }: ConvertNodeConfig = config;
  // Called without a size it sends undefined, which takes the custom size out and returns to the
  // preset. Choosing a custom size starts from 1000 × 1000, so that the fields open with usable
  // numbers.
  const setSize = (size?: PixelSize) => onChange({ customTarget: size });
  return (
    <>
      <Line label="目标尺寸来源：">
        <Radio name="size-source" checked={!customTarget} onChange={() => setSize()}>
          店铺×品类预设
        </Radio>
        <Radio
          name="size-source"
          checked={!!customTarget}
          onChange={() => setSize({ width: 1000, height: 1000 })}
        >
          自定义宽高
        </Radio>
      </Line>
      {customTarget ? (
        <SizeFields size={customTarget} onChange={setSize} />
      ) : (
        <TargetPicker config={config} onChange={onChange} />
      )}
      <Line label="输出格式：">
        {(["png", "jpg"] as const).map((choice) => (
          <Radio
            key={choice}
            name="format"
            checked={format === choice}
            onChange={() => onChange({ format: choice })}
          >
            {choice.toUpperCase()}
          </Radio>
        ))}
        {format === "jpg" && (
          <Line label="质量">
            <NumberField
              size="sm"
              className="w-20"
              aria-label="质量"
              min={1}
              max={100}
              value={jpgQuality}
              onChange={(value) => onChange({ jpgQuality: value })}
            />
          </Line>
        )}
      </Line>
    </>
  );
}

/**
 * The one panel that also asks for a group, since the images are filed here.
 */
function ImportPanel(props: PanelProps) {
  return (
    <>
      <p className="text-gray-400">入库目标（必选）</p>
      <TargetPicker {...props} showGroup />
    </>
  );
}

/**
 * Each choice writes all three ids together with the present `hostUrl`. Leaving the host out would
 * make the ids look foreign on the next render, and the picker would appear empty. Null from the
 * picker becomes undefined, so that an id no longer chosen is removed from the configuration.
 */
function TargetPicker({ config, onChange, showGroup = false }: PanelProps & { showGroup?: boolean }) {
  const hostUrl = useHostUrl();
  const target: WorkflowTarget = config;
  // In another library the ids would name other shops.
  const { storeId = null, categoryId = null, groupId = null } = target.hostUrl === hostUrl ? target : {};
  return (
    <StoreCategoryGroupPicker
      showGroup={showGroup}
      value={{ storeId, categoryId, groupId }}
      onChange={(chosen) =>
        onChange({
          storeId: chosen.storeId ?? undefined,
          categoryId: chosen.categoryId ?? undefined,
          groupId: chosen.groupId ?? undefined,
          hostUrl,
        })
      }
    />
  );
}

/**
 * Width and height are always sent as a pair, because `customTarget` is replaced whole by the
 * merge. Changing the width of 1000 × 1000 to 800 sends 800 × 1000; the inner parameter shadows
 * the outer one of the same name.
 */
function SizeFields({ size, onChange }: { size: PixelSize; onChange: (size: PixelSize) => void }) {
  const { width = 0, height = 0 } = size;
  const look = { size: "sm", className: "w-20", min: 1 } as const;
  return (
    <div className="flex items-center gap-2 text-gray-400">
      <NumberField
        {...look}
        aria-label="宽"
        placeholder="宽 px"
        value={width}
        onChange={(width) => onChange({ width, height })}
      />
      ×
      <NumberField
        {...look}
        aria-label="高"
        placeholder="高 px"
        value={height}
        onChange={(height) => onChange({ width, height })}
      />
      px（cover 居中裁剪）
    </div>
  );
}

/**
 * Can be nested, as the quality field is within the format line. The negative margin halves the
 * gap after the label, from 1rem to 0.5rem, so it sits closer to its field than the fields to each
 * other.
 */
function Line({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="flex min-h-7 flex-wrap items-center gap-x-4">
      <span className="-mr-2 text-gray-400">{label}</span>
      {children}
    </div>
  );
}
