import { pickFolder } from "@renderer/components/folder-picker";
import { PinnedBar } from "@renderer/components/pinned-bar";
import { ReplacedFiles } from "@renderer/components/replaced-files";
import { TaskProgressStrip } from "@renderer/components/tool-page";
import { Badge, Button, ConfirmDialog, SegmentedControl, Select, TextField } from "@renderer/components/ui";
import { toastError } from "@renderer/stores/toast-store";
import { bleedOutputSize } from "@shared/bleed";
import type { OutputFormat, PixelSize } from "@shared/types";
import { clsx } from "clsx";
import { type ReactNode, useState } from "react";
import { formatSize } from "../rules";
import type { SessionBleed } from "../use-session-bleed";
import type { Tools } from "../use-tools";
import { CompressOption, SuperResOption } from "./pass-options";
import { PNG_REQUIRED } from "./rules";
import type { Exporter } from "./use-export";

const FOLDER_TITLE = "选择导出目录";

const BLEED_CHOICES = [
  { value: "finished", label: "成品" },
  { value: "bleed", label: "含出血" },
] as const;

interface ExportBarProps {
  target: PixelSize;
  bleed: SessionBleed;
  tools: Tools;
  exporter: Exporter;
}

export function ExportBar({ target, bleed, tools, exporter }: ExportBarProps) {
  return (
    <PinnedBar className="py-2! text-xs">
      <TaskProgressStrip task={exporter.task} />
      <div className="flex flex-wrap items-center gap-x-4 gap-y-1.5">
        <FormatChoice tools={tools} hasShapes={exporter.hasShapes} />
        {bleed.isAvailable && <BleedChoice target={target} bleed={bleed} />}
        <Option label="模板">
          <TextField
            size="sm"
            className="w-28"
            aria-label="文件名模板"
            placeholder="{name}_{store}_{category}_{n}"
            value={tools.prefs.template}
            onChange={({ target }) => tools.setPrefs({ template: target.value })}
          />
          <span className="text-2xs text-gray-500">{"{name} {store} {category} {n}"}</span>
        </Option>
        <OutputFolder tools={tools} />
        <SuperResOption tools={tools} superRes={exporter.superRes} />
        <CompressOption tools={tools} hasShapes={exporter.hasShapes} />
        <ProcessButton {...{ bleed, tools, exporter }} />
      </div>
    </PinnedBar>
  );
}

function Option({ label, className, children }: { label: string; className?: string; children: ReactNode }) {
  return (
    <div className={clsx("flex items-center gap-1.5", className)}>
      <span className="shrink-0 text-gray-400">{label}</span>
      {children}
    </div>
  );
}

function FormatChoice({ tools: { prefs, setPrefs }, hasShapes }: { tools: Tools; hasShapes: boolean }) {
  return (
    <Option label="格式">
      <Select
        size="sm"
        aria-label="格式"
        title={hasShapes ? PNG_REQUIRED : undefined}
        value={prefs.format}
        onChange={({ target }) => setPrefs({ format: target.value as OutputFormat })}
      >
        <option value="jpg">JPG（未设底色默认白底）</option>
        <option value="png">PNG（未设底色保留透明）</option>
      </Select>
      {hasShapes && <Badge tone="warning">异形→PNG</Badge>}
    </Option>
  );
}

function BleedChoice({ target, bleed }: Pick<ExportBarProps, "target" | "bleed">) {
  const finished = formatSize(target);
  const delivered = formatSize(bleedOutputSize(target, bleed.spec));
  return (
    <div className="flex items-center gap-1.5" title="本次导出的尺寸口径：成品图不含出血，含出血按四边外扩">
      <SegmentedControl
        label="尺寸口径"
        options={BLEED_CHOICES}
        value={bleed.isIncluded ? "bleed" : "finished"}
        onChange={(choice) => bleed.setIncluded(choice === "bleed")}
      />
      {bleed.isIncluded ? (
        <Badge tone="info" title={`导出尺寸 ${delivered}（成品 ${finished} + 四边出血）`}>
          {`交付 ${delivered}`}
        </Badge>
      ) : (
        <Badge title={`仅导出成品尺寸 ${finished}（不含出血/预留边）`}>{`成品 ${finished}`}</Badge>
      )}
    </div>
  );
}

function OutputFolder({ tools: { outputDir, chooseOutputDir } }: { tools: Tools }) {
  return (
    <Option label="输出到" className="grow basis-44">
      <TextField
        size="sm"
        readOnly
        placeholder="导出目录"
        className="truncate"
        title={outputDir}
        value={outputDir}
      />
      <Button size="sm" onClick={() => pickFolder(FOLDER_TITLE, outputDir, chooseOutputDir)}>
        浏览…
      </Button>
    </Option>
  );
}

function ProcessButton({ bleed, tools, exporter }: Omit<ExportBarProps, "target">) {
  const { outputDir, chooseOutputDir } = tools;
  const { task, count, refusal } = exporter;
  const [confirming, setConfirming] = useState(false);
  const lacking = (count === 0 && "请先选中要导出的画板") || (!outputDir && "请先选择导出目录");

  function ask(): void {
    if (refusal) toastError(refusal);
    else setConfirming(true);
  }

  function confirm(): void {
    setConfirming(false);
    void exporter.start();
  }

  return (
    <>
      <div className="ml-auto flex items-center gap-2">
        {lacking && !task.isRunning && <p className="text-gray-500">{lacking}</p>}
        <Button variant="primary" disabled={task.isRunning || !!lacking} onClick={ask}>
          {task.isRunning ? "处理中…" : `处理图片（${count}）`}
        </Button>
      </div>
      <ConfirmDialog
        open={confirming}
        title="开始处理"
        confirmText="开始处理"
        onConfirm={confirm}
        onCancel={() => setConfirming(false)}
      >
        <p>{`你已经选择了 ${count} 张图片，开始处理吗？`}</p>
        <p className="mt-1 text-xs text-gray-500">{`输出目录：${outputDir}`}</p>
        {bleed.isLeftOut && (
          <p className="mt-2 text-warning">
            只导出成品尺寸，不含设定的出血。需要出血，请先取消，再在导出栏选「含出血」。
          </p>
        )}
        <ReplacedFiles
          outputDir={outputDir}
          folderTitle={FOLDER_TITLE}
          foretell={exporter.foretell}
          onChangeFolder={chooseOutputDir}
        />
      </ConfirmDialog>
    </>
  );
}
