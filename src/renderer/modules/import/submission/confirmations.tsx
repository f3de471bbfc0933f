import type { Place } from "@renderer/components/structure";
import { ConfirmDialog, Notice } from "@renderer/components/ui";
import type { WorkbenchModel } from "../use-workbench";

export function Confirmations({ batchReplace, review, target, submission }: WorkbenchModel) {
  const count = review.selectedItems.length;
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
        {!batchReplace && <Target {...target.place} />}
        <p>请确认这些图片已经过去重处理。</p>
        <p className="mt-2 text-xs">
          {"若尚未去重，可先前往「图片去重」模块完成自去重与图库比对，再回来入库。"}
        </p>
      </ConfirmDialog>
      <ConfirmDialog
        open={submission.step === "confirm-replace"}
        title="批量替换确认"
        confirmText={`替换 ${count} 张`}
        danger
        {...answers}
      >
        {"按文件名里的货号（如 L_S_BK_000001）替换已有图片；图库里没有的货号，按新图入库。"}
        {"文件名不是货号的会跳过，列在失败明细里。确认继续？"}
        <Notice tone="danger" title="被替换的图片只保留货号，以下内容无法恢复" className="mt-3">
          <ul className="list-disc pl-4">
            <li>元信息（产品 ID、标题、元素描述、备注）会清空，CSV 也不会写入</li>
            <li>标签、修改记录和「已下架」标记会清除</li>
            <li>复用它的店铺不再有这张图，那些店铺的货号随之失效</li>
          </ul>
        </Notice>
        <p className="mt-2 text-xs">要保留这些内容，请改用图库详情栏里的「替换图片」。</p>
      </ConfirmDialog>
    </>
  );
}

function Target({ store, category, group }: Place) {
  const names = [store, category, group].map((record) =>
    record?.code ? `${record.name}（${record.code}）` : (record?.name ?? "…"),
  );
  return (
    <Notice title="归档位置（货号生成后不能更改）" className="my-2">
      {names.join(" / ")}
    </Notice>
  );
}
