/*
 * Edits a category's print settings, namely size, bleed, required ratio and file format, inside
 * the frame shared by the edit panels. The three groups hold no values of their own: they show one
 * preset draft and report partial changes, which onChange merges into it. A size stays as the text
 * that was typed, together with whether bleed was meant to be included, and figuresOf and sizeText
 * derive the other figures on each render. On saving, presetFields checks and converts the draft
 * before the request is sent.
 */
import { OptionalNumber } from "@renderer/components/structure";
import { NumberField, SegmentedControl, Select } from "@renderer/components/ui";
import { invoke } from "@renderer/lib/requests/invoke";
import { BLEED_EDGES, BLEED_MODE_LABEL } from "@shared/bleed";
import type { BleedMode, BleedSpec, CategoryWithCount } from "@shared/types";
import { type ReactNode, useState } from "react";
import { useDraft } from "../../use-draft";
import { EditPanel } from "./edit-panels";
import {
  AS_FINISHED,
  figuresOf,
  isSamePreset,
  type PresetForm,
  presetFields,
  presetFormOf,
  type Side,
  type SizeBasis,
  sizeText,
} from "./preset-form";
import { nodeKey } from "./tree";
import { type EditCallbacks, useEditForm } from "./use-edit-form";

/**
 * Kept as literals by "as const", so that the value the control reports fits SizeBasis and not
 * just string.
 */
const BASES = [
  { value: "finished", label: "按成品" },
  { value: "delivery", label: "按交付" },
] as const;

const LINE = "flex flex-wrap items-center gap-x-2 gap-y-1.5";
const SMALL_NUMBER = "w-13 px-1.5 text-center tabular-nums [&::-webkit-inner-spin-button]:hidden";

export function CategoryEditPanel({
  category,
  ...callbacks
}: EditCallbacks & { category: CategoryWithCount }) {
  // Both drafts below are filed under the node's key, so those of one category do not mix with
  // those of another.
  const owner = nodeKey("category", category.id);
  // Kept after a save too: the bleed may be corrected only then.
  const [typedAs, setTypedAs] = useDraft(owner, "typedAs", AS_FINISHED);
  // The record written the way the user typed the sizes, so that it can be compared with the
  // draft. A stored width of 1500 with 10 of bleed left and right reads "1520" when typedAs says
  // delivery; compared as "1500" it would look like an unsaved change.
  const stored = presetFormOf(category, typedAs);
  const [preset, setPreset] = useDraft(owner, "preset", stored);
  const form = useEditForm({
    level: "category",
    record: category,
    coverPath: category.samplePath,
    // presetFields throws on a size it cannot accept, and as it runs before invoke, nothing is
    // sent then. After the request the draft is replaced only if it is still the very object that
    // was saved: each change makes a new object, so text typed in the meantime is kept.
    async update(fields, samplePath) {
      const saved = presetFields(preset, stored);
      await invoke("categories:update", { ...fields, samplePath, ...saved });
      // What is stored may differ from what was typed: half a ratio is none.
      setPreset((now) => (now === preset ? presetFormOf({ ...category, ...saved }, typedAs) : now));
    },
    ...callbacks,
  });
  // typedAs is written twice, to the draft and to its own entry, because stored is built from the
  // latter. Were only one updated, draft and stored would differ in typedAs and the panel would
  // count as changed.
  function onChange(change: Partial<PresetForm>): void {
    setPreset({ ...preset, ...change });
    if (change.typedAs) setTypedAs(change.typedAs);
  }

  return (
    <EditPanel
      form={form}
      isUnsaved={!isSamePreset(preset, stored)}
      footnote="目标尺寸用于变形/导出时的统一裁切。封面图会复制进图库文件夹，原图移走也不影响。"
    >
      <div className="divide-y rounded-lg border bg-sunken text-xs text-gray-400">
        <SizeGroup preset={preset} onChange={onChange} />
        <BleedGroup bleed={preset.bleed} onChange={(bleed) => onChange({ bleed })} />
        <DeliveryGroup preset={preset} onChange={onChange} />
      </div>
    </EditPanel>
  );
}

/**
 * A change names only the fields that differ. Nested values such as bleed and typedAs must be
 * passed whole, since the merge is shallow.
 */
interface GroupProps {
  preset: PresetForm;
  onChange: (change: Partial<PresetForm>) => void;
}

function Group({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section aria-label={title} className="flex gap-2 p-3">
      <h3 className="w-13 shrink-0 leading-8 font-semibold text-gray-200">{title}</h3>
      <div className="flex min-w-0 flex-1 flex-col gap-1.5">{children}</div>
    </section>
  );
}

function SizeGroup({ preset, onChange }: GroupProps) {
  // Decides only how the sizes are shown; switching it leaves the draft alone. With a width typed
  // as 1520 with bleed and 10 on each side, the field reads 1520 or 1500.
  const [basis, setBasis] = useState<SizeBasis>("finished");
  const { finished, delivery } = figuresOf(preset);
  // Typing stores the text along with the basis shown at that moment, for this side only. Width
  // and height can therefore be typed on different bases.
  const field = (side: Side) => ({
    value: sizeText(preset, side, basis),
    onChange: (text: string) => onChange({ [side]: text, typedAs: { ...preset.typedAs, [side]: basis } }),
  });

  return (
    <Group title="目标尺寸">
      <div className={LINE}>
        <SegmentedControl label="尺寸口径" options={BASES} value={basis} onChange={setBasis} />
        <OptionalNumber aria-label="宽度" {...field("width")} />×
        <OptionalNumber aria-label="高度" {...field("height")} />
      </div>
      <p>
        像素 · 留空不设置，设置后只能修改
        {finished && delivery && (
          <b className="ml-2 font-medium text-gray-200">{`成品 ${finished.width}×${finished.height}（不含出血）`}</b>
        )}
      </p>
    </Group>
  );
}

/**
 * Each edge and the mode are changed in a copy of the whole bleed. An emptied edge counts as 0, so
 * the sums over the edges always have numbers.
 */
function BleedGroup({ bleed, onChange }: { bleed: BleedSpec; onChange: (bleed: BleedSpec) => void }) {
  return (
    <Group title="出血">
      <div className={LINE}>
        {BLEED_EDGES.map(({ edge, label }) => (
          <span key={edge} className="flex items-center gap-1">
            {label}
            <NumberField
              aria-label={`${label}出血`}
              className={SMALL_NUMBER}
              min={0}
              emptyValue={0}
              placeholder="0"
              value={bleed[edge]}
              onChange={(pixels) => onChange({ ...bleed, [edge]: pixels })}
            />
          </span>
        ))}
        px
        <Select
          aria-label="出血方式"
          value={bleed.mode}
          onChange={(event) => onChange({ ...bleed, mode: event.target.value as BleedMode })}
        >
          {Object.entries(BLEED_MODE_LABEL).map(([mode, label]) => (
            <option key={mode} value={mode}>
              {label}
            </option>
          ))}
        </Select>
      </div>
    </Group>
  );
}

function DeliveryGroup({ preset, onChange }: GroupProps) {
  // Both are missing while a side of the size is empty or 0. The size then reads as a dash, and
  // neither verdict appears, which is why matches is compared with true and false separately. The
  // verdict concerns the finished size, not the one with bleed that is printed above it.
  const { delivery, matches } = figuresOf(preset);
  return (
    <Group title="交付">
      <p className="leading-8">
        <b className="mr-3 text-sm font-semibold text-gray-100 tabular-nums">
          {delivery ? `${delivery.width}×${delivery.height}` : "—"}
        </b>
        {delivery && `比例 ${(delivery.width / delivery.height).toFixed(3)}`}
      </p>
      <div className={LINE} title="宽:高，只填数字（如 67:94），与像素无关；请按工厂给印花区的比例填">
        要求比例
        <OptionalNumber
          aria-label="比例宽"
          placeholder="如 67"
          className={SMALL_NUMBER}
          value={preset.ratioW}
          onChange={(ratioW) => onChange({ ratioW })}
        />
        :
        <OptionalNumber
          aria-label="比例高"
          placeholder="94"
          className={SMALL_NUMBER}
          value={preset.ratioH}
          onChange={(ratioH) => onChange({ ratioH })}
        />
        {matches === true && <span className="text-success">✓ 符合</span>}
        {matches === false && <span className="text-danger">✗ 与成品比例不符</span>}
      </div>
      <div className={LINE}>
        交付格式
        <Select
          aria-label="交付格式"
          value={preset.format}
          onChange={(event) => onChange({ format: event.target.value as PresetForm["format"] })}
        >
          <option value="">不限</option>
          <option value="jpg">仅 JPG</option>
          <option value="png">仅 PNG</option>
        </Select>
      </div>
    </Group>
  );
}
