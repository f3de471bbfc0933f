import { Button, Checkbox, Dialog } from "@renderer/components/ui";
import { META_CSV_TEMPLATE } from "@renderer/lib/intake/meta-csv";
import { type ComponentProps, useState } from "react";
import { StructureGuide } from "./structure-guide";
import type { GuideControls } from "./use-guides";

const STRUCTURE_WIDTH_PX = 720;
/** These raise no toasts, and in a small window another's would lie on their text and controls. */
const ABOVE_TOASTS = 310;

export function Guides({ shown, close, dismissForGood }: GuideControls) {
  switch (shown) {
    case "first-use":
      return <GuideModal close={close} dismissForGood={dismissForGood} />;
    case "structure":
      return (
        <Explanation title="目录结构说明" widthPx={STRUCTURE_WIDTH_PX} onClose={close}>
          <div className="pb-5">
            <StructureGuide />
          </div>
        </Explanation>
      );
    case "csv":
      return <CsvInfoModal onClose={close} />;
    default:
      return null;
  }
}

function GuideModal({ close, dismissForGood }: Pick<GuideControls, "close" | "dismissForGood">) {
  const [dontShowAgain, setDontShowAgain] = useState(false);
  function onClose(): void {
    if (dontShowAgain) dismissForGood();
    close();
  }
  const footer = (
    <>
      <Checkbox
        className="mr-auto"
        checked={dontShowAgain}
        onChange={({ target }) => setDontShowAgain(target.checked)}
      >
        下次不再展示
      </Checkbox>
      <Button variant="primary" onClick={onClose}>
        开始入库
      </Button>
    </>
  );

  return (
    <Explanation
      title="入库前：支持的目录结构"
      widthPx={STRUCTURE_WIDTH_PX}
      footer={footer}
      closeOnEscape
      onClose={onClose}
    >
      <StructureGuide />
    </Explanation>
  );
}

function CsvInfoModal({ onClose }: { onClose: () => void }) {
  const download = (
    <Button variant="primary" onClick={downloadTemplate}>
      下载模板
    </Button>
  );
  return (
    <Explanation title="元信息 CSV 说明" widthPx={560} footer={download} onClose={onClose}>
      <pre className="mx-5 rounded-md border bg-sunken p-3 font-mono text-xs">{META_CSV_TEMPLATE.trim()}</pre>
      <ul className="mx-5 mt-3 list-disc space-y-1 pl-4 text-xs text-gray-400 [&_b]:font-semibold [&_b]:text-gray-100">
        <li>Excel 或 WPS 表格请先「另存为」CSV，表格文件本身不会读取</li>
        <li>
          <b>文件名：</b>图片文件名（含或不含扩展名均可），按文件名逐张匹配入库前的原始文件
        </li>
        <li>
          列顺序任意；<b>产品ID / 标题 / 元素描述 / 备注</b> 均为可选字段，留空不写入
        </li>
        <li>兼容英文表头：filename / product_id / title / element_desc / note</li>
        <li>CSV 没有对应行的图片，元信息留空，之后可在图库详情中单独编辑</li>
        <li>列缺失时视为未配置该字段；已有的未匹配行会在页面提示，便于核对</li>
      </ul>
    </Explanation>
  );
}

function Explanation(props: Omit<ComponentProps<typeof Dialog>, "open">) {
  const closeButton = (
    <Button variant="ghost" size="sm" onClick={props.onClose}>
      关闭
    </Button>
  );
  return <Dialog open closeOnEscape={false} zIndex={ABOVE_TOASTS} headerActions={closeButton} {...props} />;
}

function downloadTemplate(): void {
  const link = document.createElement("a");
  link.href = URL.createObjectURL(new Blob([META_CSV_TEMPLATE], { type: "text/csv;charset=utf-8" }));
  link.download = "meta-template.csv";
  link.click();
  URL.revokeObjectURL(link.href);
}
