// The controls for what lies behind an image, and those that put a model to work on it.

import type { Cutout } from "../assist/use-cutout";
import type { PointPick } from "../assist/use-point-pick";
import type { Background } from "../boards/use-background";
import { ToolButton } from "./tool-button";

export function BackgroundColor({ background, disabled }: { background: Background; disabled: boolean }) {
  const { color, tryOut, accept, paintSelected, clearSelected } = background;

  // React's `onChange` answers every move in the picker; only the browser's own event tells that it closed.
  function watchClosing(field: HTMLInputElement) {
    field.addEventListener("change", accept);
    return () => field.removeEventListener("change", accept);
  }

  return (
    <>
      {/* The field reports no change for the colour that it shows already, which could then never be given. */}
      <ToolButton title="把右侧的颜色设为选中画板的底色" disabled={disabled} onClick={paintSelected}>
        底色
      </ToolButton>
      <input
        ref={watchClosing}
        type="color"
        aria-label="底色"
        title="更换选中画板的底色（裁剪框内实时预览）"
        className="size-6 enabled:cursor-pointer disabled:opacity-45"
        value={color}
        disabled={disabled}
        onChange={({ target }) => tryOut(target.value)}
        onBlur={accept}
      />
      <ToolButton title="清除底色：JPG 导出白底，PNG 导出透明" disabled={disabled} onClick={clearSelected}>
        无底色
      </ToolButton>
    </>
  );
}

export function CutoutButton({ cutout: { capability, isBusy, run } }: { cutout: Cutout }) {
  const title = capability?.available
    ? "去掉选中画板上图片的背景，可撤销"
    : "抠图组件还不能用，请先到「设置 → 智能功能 → 一键抠图」下载";
  return (
    <ToolButton title={title} disabled={isBusy} onClick={run}>
      <svg aria-hidden viewBox="0 0 16 16" className="size-3.5">
        <rect
          x={1}
          y={1}
          width={14}
          height={14}
          rx={2}
          strokeDasharray="2 2"
          className="fill-none stroke-current"
        />
        <circle cx={8} cy={8} r={3.5} className="fill-current" />
      </svg>
      {isBusy ? "抠图中…" : "去背景"}
    </ToolButton>
  );
}

export function PointPickButton({ pick: { marks, isAvailable, isPartner, toggle } }: { pick: PointPick }) {
  const title = isAvailable
    ? "在画板上点一下印花做记号（可标多张），再点「批量贴合」，让印花对准裁剪框"
    : "分割模型还不能用，请先到「设置 → 智能功能 → 印花点选分割」下载";
  return (
    <ToolButton
      title={isPartner ? "协作模式下请在主机上使用点选印花" : title}
      aria-pressed={!!marks}
      disabled={!isAvailable}
      onClick={toggle}
    >
      {marks ? "退出点选" : "点选印花"}
    </ToolButton>
  );
}
