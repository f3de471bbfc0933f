/*
 * Shows the design tokens, the text sizes, the surface classes and both icon sets. Colours go by
 * CSS variable name through `Swatch`, while icons are listed from what their modules export, so a
 * new icon appears here without an edit. The two colour lists are written by hand and have to
 * follow the stylesheet.
 */
import * as icons from "@renderer/components/icons";
import { MODULE_ICONS, ModuleIcon } from "@renderer/components/module-icon";
import { Tooltip } from "@renderer/components/ui";
import { Example, type ExampleFamily } from "./example";

export const family: ExampleFamily = { title: "Colour, type and icons", Examples };

/**
 * Each step becomes part of a variable name: 50 gives `--gray-50`. A step missing from the
 * stylesheet would leave its swatch without a fill.
 */
const GRAY_STEPS = [50, 100, 200, 300, 400, 500, 600, 700, 800, 900, 950];
const MEANINGS = ["accent", "accent-hover", "success", "danger", "warning", "info", "ai", "reuse"];

function Examples() {
  // `Object.entries(icons)` renders each runtime export of the icons module as a component, so a
  // constant or helper exported there would break this row. Types such as `IconComponent` vanish
  // at compile time and do no harm.
  return (
    <>
      <Example name="gray-*" note="Inverts with the theme.">
        {GRAY_STEPS.map((step) => (
          <Swatch key={step} name={String(step)} variable={`--gray-${step}`} />
        ))}
      </Example>
      <Example name="accent, success, …" note="By meaning, never by hue.">
        {MEANINGS.map((name) => (
          <Swatch key={name} name={name} variable={`--${name}`} />
        ))}
      </Example>
      <Example name="text-*">
        <div className="flex flex-col gap-1">
          <p className="text-lg font-semibold">页面标题 text-lg</p>
          <p className="text-base font-semibold">二级标题 text-base</p>
          <p>正文：把成品按店铺、品类、分组存进图库 text-sm</p>
          <p className="text-xs text-gray-400">次要说明 text-xs text-gray-400</p>
          <p className="text-2xs text-gray-500">徽标与元信息 text-2xs text-gray-500</p>
          <p className="font-mono text-xs">A_T_DOG_000001 font-mono</p>
        </div>
      </Example>
      <Example name="Surfaces" note="Classes of styles.css.">
        <div className="card p-4">card</div>
        <div className="floating p-4">floating</div>
        <div className="rounded-lg bg-sunken p-4">bg-sunken</div>
        <div className="checkerboard rounded-lg p-4 text-white">checkerboard</div>
        <div className="stage rounded-lg p-4 text-white">stage</div>
      </Example>
      <Example name="Icon*" note="For any other drawing, take lucide-react's.">
        {Object.entries(icons).map(([name, Icon]) => (
          <Tooltip key={name} text={name}>
            <Icon className="size-5" />
          </Tooltip>
        ))}
      </Example>
      <Example name="ModuleIcon">
        {MODULE_ICONS.map((icon) => (
          <Tooltip key={icon} text={icon}>
            <ModuleIcon icon={icon} />
          </Tooltip>
        ))}
      </Example>
    </>
  );
}

function Swatch({ name, variable }: { name: string; variable: string }) {
  // The variable has to hold bare channel numbers, since it is wrapped in `rgb(...)`; a complete
  // colour such as `#fff` would make the declaration invalid. An inline style is used because
  // Tailwind cannot generate classes from names put together at run time.
  return (
    <div className="flex flex-col items-center gap-1 text-2xs text-gray-500">
      <div className="h-8 w-12 rounded-md border" style={{ background: `rgb(var(${variable}))` }} />
      {name}
    </div>
  );
}
