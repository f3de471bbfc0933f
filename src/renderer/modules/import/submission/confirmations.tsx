import { ConfirmDialog } from "@renderer/components/ui";
import type { Submission } from "./use-submission";

export function Confirmations({ submission, count }: { submission: Submission; count: number }) {
  const answers = { onConfirm: submission.proceed, onCancel: submission.cancel };
  return (
    <>
      <ConfirmDialog
        open={submission.step === "confirm-import"}
        title="入库前确认"
        confirmText="已去重，继续入库"
        {...answers}
      >
        <p className="font-medium text-gray-100">{`即将入库 ${count} 张图片。`}</p>
        <p>请确认这些图片已经过去重处理。</p>
        <p className="mt-2 text-xs">
          {"若尚未去重，可先前往「图片去重」模块完成自去重与图库比对，再回到本工作台入库。"}
        </p>
      </ConfirmDialog>
      <ConfirmDialog
        open={submission.step === "confirm-replace"}
        title="批量替换确认"
        confirmText={`替换 ${count} 张`}
        danger
        {...answers}
      >
        {"系统将根据文件名（如 L_S_BK_000001）解析店铺/品类/分组/序号，替换同序号的已有图片。"}
        {"解析失败的文件将跳过并计入失败明细。确认继续？"}
      </ConfirmDialog>
    </>
  );
}
