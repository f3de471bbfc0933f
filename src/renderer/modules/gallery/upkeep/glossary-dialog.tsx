import { ConfirmDialog } from "@renderer/components/ui";

const TERMS = {
  货号: "图片在一个店铺里的唯一编号，如 A_T_DOG_000001，用于上架和对账。在图片详情里可以一键复制。",
  代号: "店铺、品类、分组的字母缩写，货号由它们拼成。店铺和品类的会自动生成，分组的可以不填；创建后都不能改。",
  归属位置: "这张图放在哪些店铺，在每个店铺里的货号是什么。每复用到一个店铺就多一条。",
  复用: "同一张图同时放进几个店铺。文件不会复制，每个店铺各有自己的货号，导出时才生成文件。",
  已下架:
    "标记为不再对外使用，在图库里显示为半透明，状态筛选里也是这个意思。文件、货号和归属位置都保留，图库去重时仍会和它比对，随时可以恢复上架。",
  可搜图: "图片已经识别完成，以图搜图和查找相似内容时能找到它。",
  待识别:
    "图片还没有识别，以图搜图找不到它。入库结束后仍是这样的，装好识别组件再做一次「同步盘点」就会补上。",
  代理图: "浏览时显示的压缩预览图。点「查看原图」看到的才是归档文件本身，它不会被修改。",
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
