import { ConfirmDialog } from "@renderer/components/ui";

const TERMS = {
  货号: "图片在一个店铺里的唯一编号，如 A_T_DOG_000001，用于上架和对账。在图片详情里可以一键复制。",
  代号: "店铺、品类、分组的字母缩写，货号由它们拼成。创建时自动生成，创建前可以改。",
  归属位置: "这张图放在哪些店铺，在每个店铺里的货号是什么。每复用到一个店铺就多一条。",
  复用: "同一张图同时放进几个店铺。文件不会复制，每个店铺各有自己的货号，导出时才生成文件。",
  "已下架/已删除":
    "标记为不再对外使用，在图库里显示为半透明，状态筛选里也是这个意思。文件、货号和归属位置都保留，去重时仍会拦截，随时可以恢复上架。",
  可搜图: "图片已经识别完成，以图搜图和查找相似内容时能找到它。",
  待计算: "图片刚入库，还在识别中，稍后就会变成「可搜图」。",
  代理图: "浏览时显示的压缩预览图。点开图片看到的是归档文件本身，它不会被修改。",
};

export function GlossaryDialog({ onClose }: { onClose: () => void }) {
  return (
    <ConfirmDialog open title="名词说明" confirmText="知道了" onConfirm={onClose} onCancel={onClose}>
      <ul className="space-y-2 text-xs">
        {Object.entries(TERMS).map(([term, explanation]) => (
          <li key={term}>
            <b className="font-semibold text-gray-100">{term}：</b>
            {explanation}
          </li>
        ))}
      </ul>
    </ConfirmDialog>
  );
}
