import { ReplacedFiles } from "@renderer/components/replaced-files";
import { ConfirmDialog } from "@renderer/components/ui";
import type { PreviewItem } from "@renderer/lib/intake/intake";
import type { BatchTool } from "./use-batch-tool";

/** What a result will be called by the template, with its extension: each name that it may get. */
export type NameOutput = (input: PreviewItem & { index: number }) => string | string[];

interface StartConfirmationProps {
  tool: BatchTool;
  open: boolean;
  /** Stands after the number of images. */
  countNote?: string;
  /** The tool's own parameters, in one line. */
  parameters: string;
  nameOutput: NameOutput;
  onStart: () => void;
  onClose: () => void;
}

export function StartConfirmation({
  tool,
  open,
  countNote = "",
  parameters,
  nameOutput,
  onStart,
  onClose,
}: StartConfirmationProps) {
  const { items } = tool.sources;
  const count = items.length;
  const confirm = () => {
    onClose();
    onStart();
  };

  return (
    <ConfirmDialog
      open={open}
      title={`开始${tool.verb}`}
      confirmText={`开始处理（${count} 张）`}
      onConfirm={confirm}
      onCancel={onClose}
    >
      <p>请确认处理信息：</p>
      <ul className="my-2 flex flex-col gap-1 rounded-md bg-hover px-3 py-2 text-gray-200">
        <li>{`输出目录：${tool.outputDir}`}</li>
        <li>{`处理图片：${count} 张${countNote}`}</li>
        <li>{parameters}</li>
      </ul>
      <p className="text-xs">处理后的图片将输出到上述目录，不修改原始文件。</p>
      <ReplacedFiles
        outputDir={tool.outputDir}
        folderTitle={`选择${tool.verb}输出目录`}
        foretell={() => foretellOutputs(items, nameOutput)}
        onChangeFolder={tool.chooseOutputDir}
      />
    </ConfirmDialog>
  );
}

export function foretellOutputs(items: PreviewItem[], nameOutput: NameOutput) {
  return {
    names: items.flatMap((item, index) => nameOutput({ ...item, index })),
    inputPaths: items.map(({ path }) => path),
  };
}
