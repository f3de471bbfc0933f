import { ClearButton, PathChip } from "@renderer/components/intake";
import { StoreCategorySelect } from "@renderer/components/structure";
import { PageTitle } from "@renderer/components/top-bar";
import { Badge, Button } from "@renderer/components/ui";
import { hasBleed } from "@shared/bleed";
import type { ConvertSession, ConvertSizePreset } from "@shared/types";
import { clsx } from "clsx";
import { useState } from "react";
import { BleedEditor, TargetChip } from "./bleed-editor";
import { PixelField } from "./number-field";
import { startRefusal, usesPreset } from "./rules";
import type { SessionBleed } from "./use-session-bleed";
import type { Sources } from "./use-sources";
import type { Target } from "./use-target-choice";

interface ConvertTopBarProps {
  session: ConvertSession | null;
  starting: boolean;
  target: Target;
  sources: Sources;
  bleed: SessionBleed;
  onStart: () => void;
}

export function ConvertTopBar({ session, starting, target, sources, bleed, onStart }: ConvertTopBarProps) {
  const [isBleedOpen, setBleedOpen] = useState(false);
  const folderChip = sources.folder && <PathChip path={sources.folder} prefix="来源" />;

  return (
    <header className="flex shrink-0 flex-col gap-1 border-b px-6 py-1.5">
      <div className="flex min-h-9 flex-wrap items-center gap-x-3 gap-y-1">
        <PageTitle>裁剪与尺寸</PageTitle>
        <TargetFields target={target} disabled={starting} isLocked={!!session} />
        {session ? (
          <div className="flex min-w-0 grow basis-56 items-center justify-end gap-2">
            {folderChip}
            <TargetChip
              target={session.target}
              bleed={bleed}
              open={isBleedOpen}
              onOpenChange={setBleedOpen}
            />
          </div>
        ) : (
          <StartButton {...{ target, sources, starting, onStart }} />
        )}
      </div>
      {session ? (
        isBleedOpen && <BleedEditor bleed={bleed} />
      ) : (
        // Beside a preset, a small window has room for one button only.
        <div className="flex min-h-7 items-center gap-2">
          <Help />
          {folderChip}
          {sources.items.length > 0 && (
            <ClearButton
              title="清空待处理图片列表"
              confirmMessage="确认清空待处理图片列表？原始文件不受影响。"
              disabled={starting}
              onClick={sources.clear}
            />
          )}
        </div>
      )}
    </header>
  );
}

function TargetFields({
  target,
  disabled,
  isLocked,
}: {
  target: Target;
  disabled: boolean;
  isLocked: boolean;
}) {
  const { choice } = target;
  return (
    <>
      <fieldset
        disabled={disabled || isLocked}
        title={isLocked ? "已进入编辑，店铺/品类已锁定（退出编辑后可更换）" : undefined}
      >
        <StoreCategorySelect
          storeId={choice.storeId}
          categoryId={choice.categoryId}
          storePlaceholder="选预设尺寸"
          onStoreChange={target.setStore}
          onCategoryChange={target.setCategory}
        />
      </fieldset>
      <fieldset
        disabled={disabled || isLocked}
        title={isLocked ? "已进入编辑，尺寸已锁定（退出编辑后可更换）" : undefined}
        // During a session the chip says the size too, and a small window has no room for both.
        className={clsx("flex items-center gap-1 text-xs text-gray-500", isLocked && "max-xl:hidden")}
      >
        {usesPreset(choice) ? <PresetSize preset={choice.preset} /> : <CustomSize target={target} />}
      </fieldset>
    </>
  );
}

function PresetSize({ preset }: { preset: ConvertSizePreset | null }) {
  if (!preset) {
    return (
      <span className="text-warning" title="在 设置 → 图库 → 图库结构 的品类详情中配置目标尺寸">
        未配置预设
      </span>
    );
  }
  const look = {
    readOnly: true,
    title: "店铺×品类预设尺寸（只读）",
    className: "w-12 bg-sunken",
    onChange: () => {},
  };
  return (
    <>
      <PixelField {...look} aria-label="宽" value={preset.width} />×
      <PixelField {...look} aria-label="高" value={preset.height} />
      <Badge tone="accent">预设</Badge>
      {hasBleed(preset.bleed) && (
        <Badge tone="info" title="该品类预设了出血/预留边，导出时自动外扩">
          出血
        </Badge>
      )}
    </>
  );
}

function CustomSize({ target: { choice, setCustom } }: { target: Target }) {
  const { width, height } = choice.custom;
  return (
    <>
      <PixelField aria-label="宽" placeholder="宽" value={width} onChange={(width) => setCustom({ width })} />
      ×
      <PixelField
        aria-label="高"
        placeholder="高"
        value={height}
        onChange={(height) => setCustom({ height })}
      />
      px
    </>
  );
}

function StartButton({ target, sources, starting, onStart }: Omit<ConvertTopBarProps, "session" | "bleed">) {
  const refusal = startRefusal(target.choice, sources.items.length);
  return (
    <div className={clsx("flex grow items-center justify-end gap-2", refusal && "basis-48")}>
      {refusal && <p className="text-right text-xs leading-tight text-gray-500">{refusal}</p>}
      <Button variant="primary" disabled={!!refusal || starting || sources.picker.busy} onClick={onStart}>
        {starting ? "加载中…" : "进入编辑"}
      </Button>
    </div>
  );
}

function Help() {
  const placeholder = (text: string) => <code className="mx-1 rounded bg-hover px-1">{text}</code>;
  return (
    <p className="min-w-96 flex-1 text-2xs text-gray-500">
      先选「店铺」再选「品类」，自动套用预设的尺寸；文件名模板里的
      {placeholder("{store}")}/{placeholder("{category}")}
      会换成它们的名称。两项都不选则需手动填写宽高。
    </p>
  );
}
